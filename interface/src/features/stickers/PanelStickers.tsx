/*
 * Shows the panel's stickers tab by tab and lets the person send, preview, make, remove and sort
 * them into packs. The caller owns the tab; `shownFor` turns it into the source that is drawn, and
 * the caption, the grid and the allowed actions all follow from that source. Previewing, naming a
 * pack, making a sticker and changing a sound each keep their own state and lie over the grid. A
 * new pack ends in `openPack`, which moves the caller to its tab.
 */
import { useState } from 'react'
import { StickerSoundSheet, useStickerMaking } from '@/features/sticker-making/entry'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { stickerSoundOf, stickerSoundsSupported } from '@/lib/sticker-sounds/registry'
import { knownCustomSticker } from '@/lib/stickers/custom'
import { useMyStickers } from '@/providers/messenger/stickers'
import { Icon } from '@/ui/kit/Icon'
import { PictureTabs } from '@/ui/kit/PictureTabs'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import { useStickerAttempt } from '@/ui/stickers/failure'
import type { PickerTab } from '@/ui/stickers/recent'
import { StickerImage } from '@/ui/stickers/StickerImage'
import { NewPackSheet, PackMenu } from './PackMenu'
import { Preview } from './Preview'
import { StickerGrid } from './StickerGrid'
import { type ShownSticker, type StickerSource, usePanelSources } from './sources'
import css from './stickers.module.css'

/**
 * The key of a tab that has no source behind it. It shares the list with the keys of the sources,
 * so none of them may use it.
 */
const NEW_PACK = 'new'

type Props = {
  tab: PickerTab
  onTab: (tab: PickerTab) => void
  /** A sticker that somebody sent and that belongs to no pack. */
  offered: string | null
  /**
   * True gives the grid cells of 84 with columns [4, 6], false gives cells of 150 with [3, 6].
   */
  floats: boolean
  height: number
  onPick: (sticker: ShownSticker) => void
}

/** The panel's stickers, tab by tab. */
export function PanelStickers({ tab, onTab, offered, floats, height, onPick }: Props) {
  const { myStickers } = useI18n().text
  const { sources, offer, hasPacks, shownFor, refresh } = usePanelSources(offered)
  const [previewed, preview] = useState<ShownSticker | null>(null)
  // From here on `shown.tab` is asked and not `tab`, so that the actions fit the stickers that are
  // really on the screen.
  const shown = shownFor(tab)
  const remove = useRemoval(shown)
  const isMine = shown.tab.kind === 'mine'
  // Own are the person's loose stickers and the packs they made. Only there can stickers be made
  // and does a hint follow the grid.
  const isOwn = isMine || shown.pack?.mine === true
  const packId = shown.pack?.id ?? null
  // Null stands for no pack and leads to the person's own stickers.
  const openPack = (id: string | null) => onTab(id ? { kind: 'pack', id } : { kind: 'mine' })
  const making = useStickerMaking(openPack)
  const [naming, setNaming] = useState(false)
  const sounds = useSoundChange()
  const isEmpty = shown.stickers.length === 0
  // One's own tab has a hint only while it is empty. A pack says that it is empty, or else how it
  // is shared: with 0 stickers `packEmpty`, with 5 `packShareHint`.
  const hint = isMine
    ? isEmpty && myStickers.empty
    : isEmpty
      ? myStickers.packEmpty
      : myStickers.packShareHint
  return (
    <>
      <PictureTabs
        tabs={
          hasPacks
            ? [{ key: NEW_PACK, label: myStickers.packNew, face: <NewPackFace /> }, ...sources]
            : sources
        }
        chosen={shown.key}
        onChoose={key => {
          // Must come before the lookup below: no source has this key, so `find` would give
          // undefined and reading its tab would throw. The tab stays as it was until a pack is
          // created.
          if (key === NEW_PACK) return setNaming(true)
          refresh()
          onTab(sources.find(source => source.key === key)!.tab)
        }}
      />
      <div className={css.caption}>
        <Txt variant="callout" tone="muted" numberOfLines={1}>
          {shown.label}
        </Txt>
        {shown.pack && (
          <PackMenu
            key={shown.key}
            pack={shown.pack}
            onMake={() => making.make(packId)}
            onShare={onPick}
            onRemoved={() => onTab({ kind: 'mine' })}
          />
        )}
      </div>
      <StickerGrid
        source={shown}
        height={height}
        cell={floats ? 84 : 150}
        columns={floats ? [4, 6] : [3, 6]}
        withEmoji={shown.tab.kind !== 'recent'}
        onMake={isOwn ? () => making.make(packId) : undefined}
        first={isMine && offer && <Offer sticker={offer} />}
        last={
          isOwn &&
          hint && (
            <Txt variant="caption" tone="faint">
              {hint}
            </Txt>
          )
        }
        onPick={onPick}
        onHold={preview}
      />
      <Preview
        sticker={previewed}
        onClose={() => preview(null)}
        onSend={onPick}
        onSound={
          previewed && shown.tab.kind !== 'recent' && sounds.mayChange(previewed) ? sounds.change : undefined
        }
        onRemove={remove}
      />
      <NewPackSheet visible={naming} onClose={() => setNaming(false)} onCreated={openPack} />
      {sounds.sheet}
      {making.view}
    </>
  )
}

/** Asks, and takes a sticker out of what is shown; undefined where that isn't the person's own. */
function useRemoval({ tab, pack }: StickerSource) {
  const { myStickers } = useI18n().text
  const { remove, removeFromPack } = useMyStickers()
  const { attempt } = useStickerAttempt()
  // The same button means two things: on one's own tab the sticker leaves the person's stickers,
  // in one's own pack it leaves that pack. On the other tabs the result is undefined, and the
  // preview then has no remove button.
  if (tab.kind === 'mine')
    return ({ id }: ShownSticker) =>
      askConfirm(myStickers.removeConfirm, myStickers.removeCopy, {
        label: myStickers.remove,
        danger: true,
        // The request starts only when the question is confirmed; dismissing it changes nothing.
        onPress: () => void attempt(() => remove(id)),
      })
  if (pack?.mine)
    return ({ id }: ShownSticker) =>
      askConfirm(myStickers.removeFromPack, myStickers.removeFromPackCopy, {
        label: myStickers.removeFromPack,
        danger: true,
        onPress: () => void attempt(() => removeFromPack(id)),
      })
}

const NewPackFace = () => (
  <span className={css.make}>
    <Icon name="add" size={20} />
  </span>
)

/** Gives the stickers that the person has made another sound. */
function useSoundChange() {
  const { setSound } = useMyStickers()
  const [changed, change] = useState<string | null>(null)
  // Becomes true at the first use and stays so. The sheet isn't mounted before that, and
  // afterwards `changed` alone opens and closes it.
  const [used, use] = useState(false)
  return {
    // Both answers must be exactly true, so a sticker that isn't known yet, or support that isn't
    // certain, counts as no.
    mayChange: ({ id }: ShownSticker) =>
      stickerSoundsSupported() === true && knownCustomSticker(id)?.mine === true,
    change({ id }: ShownSticker) {
      use(true)
      change(id)
    },
    sheet: used && (
      <StickerSoundSheet
        visible={changed !== null}
        current={changed !== null && stickerSoundOf(changed) !== undefined}
        onSave={sound => setSound(changed!, sound)}
        onClose={() => change(null)}
      />
    ),
  }
}

/**
 * Nothing here hides the offer once the sticker is added. It is drawn as long as `usePanelSources`
 * gives one and the person's own tab is shown.
 */
function Offer({ sticker }: { sticker: string }) {
  const { myStickers } = useI18n().text
  const { add } = useMyStickers()
  const { attempt, busy } = useStickerAttempt()
  return (
    <div className={css.offer}>
      <StickerImage id={sticker} className={css.offered} />
      <Txt variant="callout">{myStickers.offer}</Txt>
      <PrimaryButton label={myStickers.add} loading={busy} onPress={() => void attempt(() => add(sticker))} />
    </div>
  )
}
