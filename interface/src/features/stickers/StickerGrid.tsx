import { type CSSProperties, useLayoutEffect, useRef } from 'react'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { StickerImage } from '@/ui/stickers/StickerImage'
import type { ShownSticker, StickerSource } from './sources'
import css from './stickers.module.css'

type Props = {
  source: StickerSource
  height: number
  /** A cell's width when there is room, and how many stand in a row at least and at most. */
  cell: number
  columns: readonly [least: number, most: number]
  /** Shows which emoji finds each. */
  withEmoji?: boolean
  onPick: (sticker: ShownSticker) => void
  onHold?: (sticker: ShownSticker) => void
}

/** The stickers of one tab. */
export function StickerGrid({ source, height, cell, columns, withEmoji, onPick, onHold }: Props) {
  const [least, most] = columns
  const area = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab begins at its top
  useLayoutEffect(() => {
    area.current!.scrollTop = 0
  }, [source.key])
  return (
    <TabStop
      ref={area}
      className={css.grid}
      style={{ height, '--cell': `${cell}px`, '--least': least, '--most': most } as CSSProperties}
    >
      {source.stickers.map(sticker => (
        <Pressable
          key={sticker.id}
          className={css.cell}
          accessibilityLabel={sticker.emoji}
          onPress={() => onPick(sticker)}
          delayLongPress={350}
          onLongPress={onHold && (() => onHold(sticker))}
          onMenu={onHold && (() => onHold(sticker))}
        >
          <StickerImage id={sticker.id} className={css.picture} lazy />
          {withEmoji && <span className={css.emoji}>{sticker.emoji}</span>}
        </Pressable>
      ))}
    </TabStop>
  )
}
