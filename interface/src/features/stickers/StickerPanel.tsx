import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { GifGrid } from '@/features/gifs/entry'
import type { GifItem } from '@/lib/gifs/search'
import { useSplitChats, useWindowSize } from '@/lib/layout'
import type { SavedGif } from '@/lib/messenger/areas/gifs'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import { Glass } from '@/ui/backdrop/Glass'
import { EmojiGrid } from '@/ui/emoji/EmojiGrid'
import {
  type PickerPlace,
  type PickerTab,
  pickerPlace,
  rememberSticker,
  savePickerPlace,
} from '@/ui/stickers/recent'
import { Modes } from './Modes'
import { PanelStickers } from './PanelStickers'
import css from './stickers.module.css'

const FIRST: PickerPlace = { mode: 'emoji', tab: { kind: 'builtin', index: 0 } }

function tabOfPack(id: string): PickerTab {
  const index = STICKER_PACKS.findIndex(pack => pack.id === id)
  return index < 0 ? { kind: 'pack', id } : { kind: 'builtin', index }
}

/** A header above the card and the composer's row below it. */
const AROUND_CARD = 150 + 64
const GIFS_HIGHER = 50

type Props = {
  /** Free below it where it stands under the composer. */
  bottom: number
  /** To open at, or a sticker to offer; another object with the same ones opens there again. */
  open: { pack: string | null; offer?: string | null }
  onClose: () => void
  onPick: (stickerId: string) => void
  onEmoji: (emoji: string) => void
  /** Without it there are no GIFs. */
  onGif?: (gif: GifItem) => void
  onMyGif?: (gif: SavedGif) => void
}

/** What is sent besides words: under the composer, or beside the messages where there is room. */
export function StickerPanel(props: Props) {
  const { bottom, open, onClose, onPick, onEmoji, onGif, onMyGif } = props
  const floats = useSplitChats()
  const { height: window } = useWindowSize()
  const [place, setPlace] = useState(() => pickerPlace() ?? FIRST)
  const [asked, setAsked] = useState<Props['open']>()
  if (asked !== open) {
    setAsked(open)
    if (open.offer) setPlace({ mode: 'stickers', tab: { kind: 'mine' } })
    else if (open.pack) setPlace({ mode: 'stickers', tab: tabOfPack(open.pack) })
  }
  useEffect(() => savePickerPlace(place), [place])
  const height = floats
    ? Math.max(150, Math.min(380, window - 330))
    : Math.max(170, Math.min(300, Math.round(0.28 * window)))
  const box = useRef<HTMLDivElement>(null)
  const [foot, setFoot] = useState<number>()
  // What is picked makes the composer grow: it stays where it opened, with the same things under the pointer.
  useLayoutEffect(() => {
    if (floats) setFoot((box.current!.offsetParent as HTMLElement).offsetHeight)
  }, [floats])
  return (
    <div
      ref={box}
      className={floats ? css.floating : css.docked}
      style={floats ? ({ '--foot': foot && `${foot}px` } as CSSProperties) : { paddingBottom: bottom }}
    >
      <Glass
        strong
        className={css.panel}
        style={floats ? { maxHeight: window - bottom - AROUND_CARD } : undefined}
        contentClassName={css.content}
      >
        <Modes
          mode={place.mode}
          withGifs={Boolean(onGif)}
          onMode={mode => setPlace({ ...place, mode })}
          onClose={onClose}
        />
        {place.mode === 'emoji' ? (
          <EmojiGrid height={height} onPick={onEmoji} />
        ) : place.mode === 'gifs' && onGif ? (
          <GifGrid
            height={floats ? height + GIFS_HIGHER : height}
            justified={floats}
            onPick={onGif}
            onPickMine={onMyGif}
          />
        ) : (
          <PanelStickers
            tab={place.tab}
            onTab={tab => setPlace({ ...place, tab })}
            offered={open.offer ?? null}
            floats={floats}
            height={height}
            onPick={({ id }) => {
              rememberSticker(id)
              onPick(id)
            }}
          />
        )}
      </Glass>
    </div>
  )
}
