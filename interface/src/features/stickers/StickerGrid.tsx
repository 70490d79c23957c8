/*
 * Draws the stickers of one source as a scrolling grid of pressable cells. An optional cell for
 * making a new one comes first, and optional full-width content stands above and below. The grid
 * keeps no state of its own: presses and holds go straight to the callbacks with the sticker they
 * landed on. What it does itself is size the box, pass the column limits on as CSS variables, and
 * go back to the top when the source's key changes.
 */
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { stickerSoundOf, useStickerSoundsVersion } from '@/lib/sticker-sounds/registry'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { StickerImage } from '@/ui/stickers/StickerImage'
import type { ShownSticker, StickerSource } from './sources'
import css from './stickers.module.css'

type Props = {
  /**
   * Just these two are needed, so a caller can pass a source that has no tab, label or face.
   */
  source: Pick<StickerSource, 'key' | 'stickers'>
  height: number
  /** Lower with fewer stickers. */
  shrinks?: boolean
  /** A cell's width when there is room, and how many stand in a row at least and at most. */
  cell: number
  columns: readonly [least: number, most: number]
  /** Shows which emoji finds each. */
  withEmoji?: boolean
  /** Begins with a cell that makes a new one. */
  onMake?: () => void
  /** Above and below the stickers. */
  first?: ReactNode
  last?: ReactNode
  onPick: (sticker: ShownSticker) => void
  /**
   * Runs for a long press and for the menu gesture alike. Without it both handlers are undefined
   * and a cell only answers a press.
   */
  onHold?: (sticker: ShownSticker) => void
}

/** The stickers of one tab. */
export function StickerGrid(props: Props) {
  const { source, height, shrinks, cell, columns, withEmoji, onMake, first, last, onPick, onHold } = props
  const { myStickers, stickerSound } = useI18n().text
  // The result is not used. The calls to stickerSoundOf below read the registry during render, so
  // the sound badges depend on this hook to render the grid again when it changes.
  useStickerSoundsVersion()
  const [least, most] = columns
  const room = { '--cell': `${cell}px`, '--least': least, '--most': most } as CSSProperties
  // With maxHeight a few stickers make a low box; a fixed height keeps it equally tall however
  // many there are.
  const size = shrinks ? { maxHeight: height } : { height }
  const area = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab begins at its top
  useLayoutEffect(() => {
    // Runs before the browser paints, so a new tab is never seen at the old one's offset. A list
    // that changes under the same key keeps its scroll position.
    area.current!.scrollTop = 0
  }, [source.key])
  return (
    <TabStop ref={area} className={css.grid} style={{ ...size, ...room }}>
      {first && <div className={css.across}>{first}</div>}
      {onMake && (
        <Pressable className={css.cell} accessibilityLabel={myStickers.create} onPress={onMake}>
          <span className={css.make}>
            <Icon name="add" size={30} />
          </span>
        </Pressable>
      )}
      {source.stickers.map(sticker => (
        <Pressable
          key={sticker.id}
          className={css.cell}
          accessibilityLabel={sticker.emoji}
          aria-description={stickerSoundOf(sticker.id) && stickerSound.badge}
          onPress={() => onPick(sticker)}
          delayLongPress={350}
          onLongPress={onHold && (() => onHold(sticker))}
          onMenu={onHold && (() => onHold(sticker))}
        >
          <StickerImage
            id={sticker.id}
            className={css.picture}
            otherwise={!withEmoji && sticker.emoji}
            lazy
          />
          {withEmoji && <span className={css.emoji}>{sticker.emoji}</span>}
          {stickerSoundOf(sticker.id) && (
            <span className={css.sounds}>
              <Icon name="volume-medium" size={12} />
            </span>
          )}
        </Pressable>
      ))}
      {last && <div className={css.across}>{last}</div>}
    </TabStop>
  )
}
