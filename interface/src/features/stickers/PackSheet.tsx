/*
 * Finds the pack that a sticker belongs to and shows it in a sheet, to send from it and to add or
 * remove it. `usePackOf` runs the search and gives null, 'waiting' or the pack, and the sheet is
 * visible only when that isn't null. A sticker that turns out to have no pack is handed to
 * `onLoose`. `Pack` draws what was found and chooses its one button from the person's own list.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { StickerPack } from '@/lib/messenger/areas/stickers'
import { rememberStickers } from '@/lib/stickers/custom'
import { useMessenger } from '@/providers/messenger/context'
import { loadSounds, useMyStickers } from '@/providers/messenger/stickers'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Spinner } from '@/ui/kit/Spinner'
import { SheetCancel } from '@/ui/kit/sheet'
import { Txt } from '@/ui/kit/Txt'
import { useStickerAttempt } from '@/ui/stickers/failure'
import { StickerGrid } from './StickerGrid'
import { searchPack } from './search-pack'
import css from './stickers.module.css'

const GRID_HEIGHT = 340

type Props = {
  /** Somebody's own sticker; null: closed. */
  stickerId: string | null
  onSend: (stickerId: string) => void
  /** It belongs to no pack. */
  onLoose: (stickerId: string) => void
  onClose: () => void
}

/** The pack that a sticker belongs to, to send from it and to have it. */
export function PackSheet({ stickerId, onSend, onLoose, onClose }: Props) {
  const { chat } = useI18n().text
  const found = usePackOf(stickerId, onLoose)
  return (
    <CardSheet
      visible={stickerId !== null && found !== null}
      label={found && found !== 'waiting' ? found.title : chat.stickers}
      onClose={onClose}
    >
      <Glass strong contentClassName={css.pack}>
        {found === 'waiting' ? (
          <div className={css.waiting}>
            <Spinner size={28} />
          </div>
        ) : (
          found && <Pack pack={found} onSend={onSend} onClose={onClose} />
        )}
      </Glass>
      <SheetCancel onPress={onClose} />
    </CardSheet>
  )
}

/** Null while there is nothing to show yet. */
function usePackOf(stickerId: string | null, onLoose: (stickerId: string) => void) {
  const api = useMessenger()
  const [shown, show] = useState<{ id: string; found: StickerPack | 'waiting' } | null>(null)
  // Calls the latest `onLoose` without making it a dependency; a caller that passes a new function
  // on each render would otherwise restart the search each time.
  const tellLoose = useEffectEvent(onLoose)
  useEffect(() => {
    if (!stickerId) return
    const stop = searchPack({
      ask: () => api.stickerPackFor(stickerId),
      onWait: () => show({ id: stickerId, found: 'waiting' }),
      onFound(pack) {
        // The stickers are remembered before the pack is shown, so they are known when the grid
        // draws them. Their sounds load afterwards and don't hold up the sheet.
        rememberStickers(pack.stickers)
        show({ id: stickerId, found: pack })
        void loadSounds(api, pack.stickers)
      },
      onLoose: () => tellLoose(stickerId),
    })
    // Runs when the sticker changes or the sheet closes: the search ends, and its result is
    // dropped so that opening the same sticker again doesn't begin with the old one.
    return () => {
      stop()
      show(null)
    }
  }, [api, stickerId])
  // When the sticker changes from A to B, one render still has A's result in state. Comparing the
  // ids gives null then, not the wrong pack.
  return shown?.id === stickerId ? shown.found : null
}

type PackProps = Pick<Props, 'onSend' | 'onClose'> & { pack: StickerPack }

function Pack({ pack, onSend, onClose }: PackProps) {
  const { text, fill } = useI18n()
  const { myStickers } = text
  const { id, title, stickers, mine, added } = pack
  const { packs, addPack, removePack } = useMyStickers()
  const { attempt, busy } = useStickerAttempt()
  // Until the person's own list is there, the `added` flag that came with the pack answers. After
  // that the list decides, so the button follows each change of it.
  const isHere = packs ? packs.some(each => each.id === id) : added
  // A pack of 12 stickers that isn't in the list gets the add label with "· 12"; one that is gets
  // the remove label. One's own pack in the list shows a note in place of the button, so it isn't
  // removed from here.
  const change = isHere
    ? { label: myStickers.packRemove, tone: 'danger' as const, run: () => removePack(id) }
    : {
        label: `${myStickers.packAdd} · ${stickers.length}`,
        tone: 'brand' as const,
        run: () => addPack(pack),
      }
  return (
    <>
      <Txt variant="headline" role="heading" aria-level={1} numberOfLines={2}>
        {title}
      </Txt>
      <Txt variant="caption" tone="muted">
        {fill(myStickers.packCount, { count: stickers.length })}
      </Txt>
      <StickerGrid
        source={{ key: id, stickers }}
        height={GRID_HEIGHT}
        shrinks
        cell={84}
        columns={[4, 6]}
        onPick={sticker => {
          onSend(sticker.id)
          onClose()
        }}
      />
      {isHere && mine ? (
        <Txt variant="callout" tone="muted" className={css.note}>
          {myStickers.packYours}
        </Txt>
      ) : (
        <PrimaryButton
          label={change.label}
          tone={change.tone}
          loading={busy}
          onPress={() => void attempt(change.run)}
        />
      )}
    </>
  )
}
