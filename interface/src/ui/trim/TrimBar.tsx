/*
 * Shows a window of time as a frame on a bar and turns drags and keys into a new window for
 * onChange. The window itself belongs to the parent and comes back as cut; both ways of changing
 * it pass through clampWindow. A press stores the pointer's place and the window in a ref, and
 * each move counts from that start, not from the last result, so clamping on the way doesn't add
 * up.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { clampWindow, LONGEST_PIECE, type TrimLimits, type TrimWindow } from '@/lib/media/trim'
import css from './TrimBar.module.css'
import { useTrimTexts } from './texts'

/** How far from the right edge a press still takes it. */
const EDGE = 28
const STEP = 0.1
/**
 * Steps in seconds. The infinities of Home and End are added to the old value and left to
 * clampWindow to bring back into range.
 */
const KEYS: Record<string, number> = {
  ArrowLeft: -STEP,
  ArrowDown: -STEP,
  ArrowRight: STEP,
  ArrowUp: STEP,
  PageDown: -1,
  PageUp: 1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
}

type Props = {
  /** In seconds; 0 while nobody knows it. */
  duration: number
  cut: TrimWindow
  onChange: (cut: TrimWindow) => void
  limits?: TrimLimits
}

/** A frame over a recording or film: dragged it moves, dragged by its right edge it becomes shorter or longer. */
export function TrimBar({ duration, cut, onChange, limits }: Props) {
  const { stickerSound } = useI18n().text
  const { seconds, piece } = useTrimTexts()
  const drag = useRef<{ from: number; cut: TrimWindow; by: keyof TrimWindow } | null>(null)
  // Without a known duration the bar spans the longest piece allowed, so that shares and drags
  // still have a scale.
  const total = duration > 0 ? duration : (limits?.max ?? LONGEST_PIECE)
  const share = (time: number) => `${(100 * time) / total}%`

  const change = (old: TrimWindow, by: keyof TrimWindow, more: number) =>
    onChange(clampWindow({ ...old, [by]: old[by] + more }, total, limits))

  function press(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0 || !event.isPrimary) return
    const { left, width } = event.currentTarget.getBoundingClientRect()
    const edge = left + ((cut.start + cut.length) / total) * width
    // Capture keeps the moves coming here when the pointer leaves the bar during a drag.
    event.currentTarget.setPointerCapture(event.pointerId)
    // On a bar 300 wide with a total of 10, a cut from 2 with length 4 has its edge at 180, so
    // presses from 152 to 208 resize it. A press elsewhere, even outside the frame, moves the
    // start.
    const by = Math.abs(event.clientX - edge) <= EDGE ? 'length' : 'start'
    drag.current = { from: event.clientX, cut, by }
  }
  function move({ currentTarget, clientX }: PointerEvent<HTMLElement>) {
    const { width } = currentTarget.getBoundingClientRect()
    if (!drag.current || !width) return
    const { from, cut: old, by } = drag.current
    // On a bar 300 wide with a total of 10, a drag of 30 pixels adds 1 second.
    change(old, by, ((clientX - from) / width) * total)
  }
  const end = () => {
    drag.current = null
  }

  const slider = (by: keyof TrimWindow, label: string, says: string) => ({
    role: 'slider',
    tabIndex: 0,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': total,
    'aria-valuenow': cut[by],
    'aria-valuetext': says,
    onKeyDown(event: KeyboardEvent) {
      const step = KEYS[event.key]
      // Shortcuts with a modifier stay with the browser. The keys handled here neither scroll the
      // page nor reach handlers further out.
      if (step === undefined || event.metaKey || event.ctrlKey || event.altKey) return
      event.preventDefault()
      event.stopPropagation()
      change(cut, by, step)
    },
  })

  return (
    <div
      className={css.bar}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={end}
      onLostPointerCapture={end}
    >
      <div className={css.frame} style={{ left: share(cut.start), width: share(cut.length) }}>
        <div className={css.piece} {...slider('start', stickerSound.piece, piece(cut))} />
        <div className={css.edge} {...slider('length', stickerSound.pieceLength, seconds(cut.length))} />
      </div>
    </div>
  )
}
