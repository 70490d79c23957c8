import { useEffect, useState } from 'react'
import { useSplitChats, useWindowSize } from '@/lib/layout'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import { Glass } from '@/ui/backdrop/Glass'
import { EmojiGrid } from '@/ui/emoji/EmojiGrid'
import { PictureTabs } from '@/ui/kit/PictureTabs'
import { Txt } from '@/ui/kit/Txt'
import {
  type PickerPlace,
  type PickerTab,
  pickerPlace,
  rememberSticker,
  savePickerPlace,
} from '@/ui/stickers/recent'
import { Modes } from './Modes'
import { Preview } from './Preview'
import { StickerGrid } from './StickerGrid'
import { keyOfTab, type ShownSticker, usePanelSources } from './sources'
import css from './stickers.module.css'

const FIRST: PickerPlace = { mode: 'emoji', tab: { kind: 'builtin', index: 0 } }

function tabOfPack(id: string): PickerTab {
  const index = STICKER_PACKS.findIndex(pack => pack.id === id)
  return index < 0 ? { kind: 'pack', id } : { kind: 'builtin', index }
}

/** A header above the card and the composer's row below it. */
const AROUND_CARD = 150 + 64

type Props = {
  /** Free below it where it stands under the composer. */
  bottom: number
  /** To open at; another object with the same pack opens there again. */
  open: { pack: string | null }
  onClose: () => void
  onPick: (stickerId: string) => void
  onEmoji: (emoji: string) => void
}

/** What is sent besides words: under the composer, or beside the messages where there is room. */
export function StickerPanel({ bottom, open, onClose, onPick, onEmoji }: Props) {
  const floats = useSplitChats()
  const { height: window } = useWindowSize()
  const [place, setPlace] = useState(() => pickerPlace() ?? FIRST)
  const [asked, setAsked] = useState<Props['open']>()
  if (asked !== open) {
    setAsked(open)
    if (open.pack) setPlace({ mode: 'stickers', tab: tabOfPack(open.pack) })
  }
  useEffect(() => savePickerPlace(place), [place])
  const height = floats
    ? Math.max(150, Math.min(380, window - 330))
    : Math.max(170, Math.min(300, Math.round(0.28 * window)))
  return (
    <div
      className={floats ? css.floating : css.docked}
      style={floats ? undefined : { paddingBottom: bottom }}
    >
      <Glass
        strong
        className={css.panel}
        style={floats ? { maxHeight: window - bottom - AROUND_CARD } : undefined}
        contentClassName={css.content}
      >
        <Modes mode={place.mode} onMode={mode => setPlace({ ...place, mode })} onClose={onClose} />
        {place.mode === 'emoji' ? (
          <EmojiGrid height={height} onPick={onEmoji} />
        ) : (
          <Stickers
            tab={place.tab}
            onTab={tab => setPlace({ ...place, tab })}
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

type StickersProps = {
  tab: PickerTab
  onTab: (tab: PickerTab) => void
  floats: boolean
  height: number
  onPick: (sticker: ShownSticker) => void
}

function Stickers({ tab, onTab, floats, height, onPick }: StickersProps) {
  const { sources, refresh } = usePanelSources()
  const [previewed, preview] = useState<ShownSticker | null>(null)
  const isBuiltin = ({ tab }: { tab: PickerTab }) => tab.kind === 'builtin'
  const shown = sources.find(({ key }) => key === keyOfTab(tab)) ?? sources.find(isBuiltin)!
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
      <Txt variant="callout" tone="muted" className={css.caption}>
        {shown.label}
      </Txt>
      <StickerGrid
        source={shown}
        height={height}
        cell={floats ? 84 : 150}
        columns={floats ? [4, 6] : [3, 6]}
        withEmoji={isBuiltin(shown)}
        onPick={onPick}
        onHold={preview}
      />
      <Preview sticker={previewed} onClose={() => preview(null)} onSend={onPick} />
    </>
  )
}
