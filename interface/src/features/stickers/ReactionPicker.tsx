import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { rememberRichReaction } from '@/lib/reactions/reactions'
import { Glass } from '@/ui/backdrop/Glass'
import { EmojiGrid } from '@/ui/emoji/EmojiGrid'
import { AppModal } from '@/ui/kit/AppModal'
import { PictureTabs } from '@/ui/kit/PictureTabs'
import { SheetBackdrop, SheetRise } from '@/ui/kit/sheet'
import { Txt } from '@/ui/kit/Txt'
import { type Mode, Modes } from './Modes'
import { StickerGrid } from './StickerGrid'
import { useReactionSources } from './sources'
import css from './stickers.module.css'

const SHARE_OF_WINDOW = 0.46

type Props = {
  visible: boolean
  onClose: () => void
  onPick: (reaction: { emoji: string; sticker?: string }) => void
}

/** Any emoji or sticker as a reaction. */
export function ReactionPicker({ visible, onClose, onPick }: Props) {
  const { reactionPicker } = useI18n().text
  const [mode, setMode] = useState<Mode>('emoji')
  const [tab, setTab] = useState('')
  const height = Math.round(SHARE_OF_WINDOW * useWindowSize().height)
  return (
    <AppModal
      visible={visible}
      transparent
      animationType="fade"
      accessibilityLabel={reactionPicker.title}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      <SheetRise className={css.sheet}>
        <Glass strong contentClassName={css.content}>
          <Modes mode={mode} onMode={setMode} onClose={onClose} />
          {mode === 'emoji' ? (
            <EmojiGrid height={height} onPick={emoji => onPick({ emoji })} />
          ) : (
            <Stickers {...{ tab, setTab, height, onPick }} />
          )}
        </Glass>
      </SheetRise>
    </AppModal>
  )
}

type StickersProps = Pick<Props, 'onPick'> & { tab: string; setTab: (key: string) => void; height: number }

function Stickers({ tab, setTab, height, onPick }: StickersProps) {
  const sources = useReactionSources()
  const shown = sources.find(({ key }) => key === tab) ?? sources.find(({ tab }) => tab.kind === 'builtin')!
  return (
    <>
      <PictureTabs tabs={sources} chosen={shown.key} onChoose={setTab} />
      <Txt variant="callout" tone="muted" className={css.caption}>
        {shown.label}
      </Txt>
      <StickerGrid
        source={shown}
        height={height}
        cell={76}
        columns={[4, 8]}
        onPick={({ id, emoji }) => {
          const reaction = { emoji, sticker: id }
          rememberRichReaction(reaction)
          onPick(reaction)
        }}
      />
    </>
  )
}
