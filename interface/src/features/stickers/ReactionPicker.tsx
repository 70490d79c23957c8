/*
 * Lets a message be answered with an emoji, a sticker or a GIF, in a sheet with one mode for each.
 * All three end in `onPick`; stickers and GIFs pass through `pickRich` on the way, which also
 * remembers them. The sheet doesn't close itself after a pick, that is left to the caller.
 */
import { useState } from 'react'
import { GifGrid } from '@/features/gifs/entry'
import { useI18n } from '@/i18n/i18n'
import { GIF_REACTION_EMOJI, gifReactionId } from '@/lib/gifs/reaction'
import { useWindowSize } from '@/lib/layout'
import { type RichReaction, rememberRichReaction } from '@/lib/reactions/reactions'
import { Glass } from '@/ui/backdrop/Glass'
import { EmojiGrid } from '@/ui/emoji/EmojiGrid'
import { CardSheet } from '@/ui/kit/CardSheet'
import { PictureTabs } from '@/ui/kit/PictureTabs'
import { Txt } from '@/ui/kit/Txt'
import { type Mode, Modes } from './Modes'
import { StickerGrid } from './StickerGrid'
import { useReactionSources } from './sources'
import css from './stickers.module.css'

const SHARE_OF_WINDOW = 0.46

type Props = {
  visible: boolean
  onClose: () => void
  /**
   * `emoji` is there for each kind of reaction; `sticker` comes with stickers and GIFs only.
   */
  onPick: (reaction: { emoji: string; sticker?: string }) => void
}

/** Any emoji, sticker or GIF as a reaction. */
export function ReactionPicker({ visible, onClose, onPick }: Props) {
  const { reactionPicker } = useI18n().text
  const [mode, setMode] = useState<Mode>('emoji')
  // Kept here and not in `Stickers`, which is unmounted in the other modes: coming back to the
  // stickers shows the same tab.
  const [chosen, choose] = useState<Chosen>({ builtin: '', own: '' })
  // All three grids get this height, so the sheet keeps its size when the mode changes. A window
  // 800 high gives 368.
  const height = Math.round(SHARE_OF_WINDOW * useWindowSize().height)
  const pickRich = (reaction: RichReaction) => {
    rememberRichReaction(reaction)
    onPick(reaction)
  }
  return (
    <CardSheet visible={visible} label={reactionPicker.title} onClose={onClose} className={css.sheet}>
      <Glass strong contentClassName={css.content}>
        <Modes withGifs mode={mode} onMode={setMode} onClose={onClose} />
        {mode === 'emoji' ? (
          <EmojiGrid height={height} onPick={emoji => onPick({ emoji })} />
        ) : mode === 'gifs' ? (
          <GifGrid
            height={height}
            onPick={({ id }) => {
              // A GIF for which no reaction id can be made is ignored: nothing is remembered or
              // picked.
              const sticker = gifReactionId(id)
              if (sticker) pickRich({ emoji: GIF_REACTION_EMOJI, sticker })
            }}
          />
        ) : (
          <Stickers {...{ chosen, choose, height }} onPick={pickRich} />
        )}
      </Glass>
    </CardSheet>
  )
}

/** Tabs by key: the built-in pack shows again when one's own list is gone. */
type Chosen = { builtin: string; own: string }

type StickersProps = {
  chosen: Chosen
  /**
   * Takes the whole pair. A built-in tab clears `own`, which would otherwise still win; a tab of
   * one's own leaves `builtin` as the one to return to.
   */
  choose: (chosen: Chosen) => void
  height: number
  onPick: (reaction: RichReaction) => void
}

function Stickers({ chosen, choose, height, onPick }: StickersProps) {
  const sources = useReactionSources()
  const find = (wanted: string) => sources.find(({ key }) => key === wanted)
  const builtin = sources.filter(({ tab }) => tab.kind === 'builtin')
  // With `builtin` at A and `own` at B, B is shown; if B leaves the sources, A is, and if A is
  // missing too, the first built-in one. There must be at least one built-in source, as the code
  // below reads `shown` without a check.
  const shown = find(chosen.own) ?? find(chosen.builtin) ?? builtin[0]!
  return (
    <>
      <PictureTabs
        tabs={sources}
        chosen={shown.key}
        onChoose={key =>
          choose(builtin.some(each => each.key === key) ? { builtin: key, own: '' } : { ...chosen, own: key })
        }
      />
      <Txt variant="callout" tone="muted" className={css.caption}>
        {shown.label}
      </Txt>
      <StickerGrid
        source={shown}
        height={height}
        cell={76}
        columns={[4, 8]}
        onPick={({ id, emoji }) => onPick({ emoji, sticker: id })}
      />
    </>
  )
}
