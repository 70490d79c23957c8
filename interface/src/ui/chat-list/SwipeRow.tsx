import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { haptics } from '@/lib/haptics'
import { dropHold } from '@/ui/kit/hold'
import { Icon } from '@/ui/kit/Icon'
import { Pressable, type PressableProps } from '@/ui/kit/Pressable'
import css from './SwipeRow.module.css'
import { followSwipe, SWIPE, type SwipeEnd } from './swipe'

const HOLD_MS = 300

/** Closes the one row that stands open in the whole page. */
let closeOpenRow: (() => void) | undefined

/** From its resting place on the button grows with the way: by a tenth where letting go removes, then a little more. */
function grownAt(offset: number) {
  const { open, removes, furthest } = SWIPE
  if (offset >= open) return 1
  if (offset >= removes) return 1 + (0.1 * (open - offset)) / (open - removes)
  return 1.1 + (0.08 * (removes - offset)) / (removes - furthest)
}

type Props = Pick<
  PressableProps,
  'children' | 'accessibilityRole' | 'aria-checked' | 'aria-selected' | 'className'
> & {
  onPress: () => void
  /** A long press or a right click. */
  onPeek?: (row: DOMRect) => void
  /** A long swipe to the left, or a short one and a press on what it shows. */
  onDelete?: () => void
  /** Names the button for it. */
  accessibilityLabel?: string
  /** What it opens is on the screen. */
  active?: boolean
}

/** A row of chats or people: press, hold, right click and swipe, of which one never sets off another. */
export function SwipeRow({
  onPress,
  onPeek,
  onDelete,
  accessibilityLabel,
  active,
  children,
  ...press
}: Props) {
  const track = useRef<HTMLDivElement>(null)
  const letGo = useRef<() => void>(undefined)
  const swiped = useRef(false)
  const [state, setState] = useState<'untouched' | 'closed' | 'open'>('untouched')
  const open = state === 'open'

  const place = (offset: number, settling: boolean) => {
    const { style } = track.current!
    track.current!.toggleAttribute('data-settling', settling)
    style.translate = `${offset}px`
    style.setProperty('--grown', String(grownAt(offset)))
  }
  const [close] = useState(() => () => {
    if (closeOpenRow === close) closeOpenRow = undefined
    setState('closed')
    place(0, true)
  })
  useEffect(
    () => () => {
      letGo.current?.()
      if (closeOpenRow === close) closeOpenRow = undefined
    },
    [close],
  )

  const rest = (opens: boolean) => {
    if (!opens) return close()
    if (closeOpenRow !== close) closeOpenRow?.()
    closeOpenRow = close
    setState('open')
    place(SWIPE.open, true)
  }
  const end = (how: SwipeEnd | undefined) => {
    if (!how) return rest(open)
    if (how !== 'removed' && (how === 'open') !== open) haptics.tap()
    rest(how === 'open')
    if (how === 'removed') onDelete?.()
  }

  const follow = (event: PointerEvent<HTMLElement>) => {
    if (!event.isPrimary) return
    swiped.current = false
    if (!onDelete || event.button !== 0) return
    const { currentTarget, pointerId, nativeEvent } = event
    letGo.current?.()
    letGo.current = followSwipe(nativeEvent, {
      from: open ? SWIPE.open : 0,
      onTaken() {
        swiped.current = true
        dropHold()
        currentTarget.setPointerCapture(pointerId)
        if (state === 'untouched') setState('closed')
      },
      onMove: offset => place(offset, false),
      onEnd: end,
    })
  }
  const peek = () => {
    letGo.current?.()
    haptics.tap()
    onPeek?.(track.current!.getBoundingClientRect())
  }

  return (
    <div
      className={css.row}
      onPointerDown={follow}
      // The click that ends a swipe is no press.
      onClickCapture={event => swiped.current && event.detail > 0 && event.stopPropagation()}
    >
      <div ref={track} className={css.track}>
        <Pressable
          {...press}
          className={`${css.press} ${press.className ?? ''}`}
          data-active={active || undefined}
          aria-current={active || undefined}
          focusable={!open}
          onPress={onPress}
          onLongPress={onPeek && peek}
          onMenu={onPeek && peek}
          delayLongPress={HOLD_MS}
        >
          {children}
        </Pressable>
        {open && (
          <Pressable
            className={css.cover}
            focusable={false}
            accessibilityLabel={accessibilityLabel}
            onPress={close}
          />
        )}
        {state !== 'untouched' && (
          <div className={css.behind} inert={!open}>
            <Pressable
              className={css.remove}
              accessibilityLabel={accessibilityLabel}
              onPress={() => {
                close()
                onDelete?.()
              }}
            >
              <Icon name="close" size={26} />
            </Pressable>
          </div>
        )}
      </div>
    </div>
  )
}
