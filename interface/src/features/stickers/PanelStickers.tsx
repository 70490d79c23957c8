import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { useMyStickers } from '@/providers/messenger/stickers'
import { PictureTabs } from '@/ui/kit/PictureTabs'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import type { PickerTab } from '@/ui/stickers/recent'
import { StickerImage } from '@/ui/stickers/StickerImage'
import { useStickerAttempt } from './failure'
import { PackMenu } from './PackMenu'
import { Preview } from './Preview'
import { StickerGrid } from './StickerGrid'
import { type ShownSticker, type StickerSource, usePanelSources } from './sources'
import css from './stickers.module.css'

type Props = {
  tab: PickerTab
  onTab: (tab: PickerTab) => void
  /** A sticker that somebody sent and that belongs to no pack. */
  offered: string | null
  floats: boolean
  height: number
  onPick: (sticker: ShownSticker) => void
}

/** The panel's stickers, tab by tab. */
export function PanelStickers({ tab, onTab, offered, floats, height, onPick }: Props) {
  const { myStickers } = useI18n().text
  const { sources, offer, shownFor, refresh } = usePanelSources(offered)
  const [previewed, preview] = useState<ShownSticker | null>(null)
  const shown = shownFor(tab)
  const remove = useRemoval(shown)
  const isMine = shown.tab.kind === 'mine'
  return (
    <>
      <PictureTabs
        tabs={sources}
        chosen={shown.key}
        onChoose={key => {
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
        first={isMine && offer && <Offer sticker={offer} />}
        last={
          shown.pack?.mine &&
          shown.stickers.length > 0 && (
            <Txt variant="caption" tone="faint">
              {myStickers.packShareHint}
            </Txt>
          )
        }
        onPick={onPick}
        onHold={preview}
      />
      <Preview sticker={previewed} onClose={() => preview(null)} onSend={onPick} onRemove={remove} />
    </>
  )
}

/** Asks, and takes a sticker out of what is shown; undefined where that isn't the person's own. */
function useRemoval({ tab, pack }: StickerSource) {
  const { myStickers } = useI18n().text
  const { remove, removeFromPack } = useMyStickers()
  const { attempt } = useStickerAttempt()
  if (tab.kind === 'mine')
    return ({ id }: ShownSticker) =>
      askConfirm(myStickers.removeConfirm, myStickers.removeCopy, {
        label: myStickers.remove,
        danger: true,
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
