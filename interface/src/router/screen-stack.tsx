/*
 * Draws the cards in the store as layered sections and leaves just the one in front open to input.
 * ScreenStack finds the front and ground cards once per draw, then gives each CardView its two
 * flags along with the card's own fields.
 */
import { memo, useLayoutEffect } from 'react'
import { useStore } from '@/lib/store'
import { type Card, cards, frontOf, groundOf } from './cards'
import { useFocusReturn } from './focus-return'
import { isTab, lookOf } from './routes'
import css from './screen-stack.module.css'
import { ScreenView } from './screen-view'
import { TAB_SHELL } from './screens'

type Props = Card & { focused: boolean; covered: boolean }

/**
 * Memo compares the spread fields one by one, so a card whose screen, phase, level and flags are
 * unchanged is not drawn again when another card moves.
 */
const CardView = memo(function CardView({ screen, phase, level, focused, covered }: Props) {
  return (
    <section
      ref={useFocusReturn(focused)}
      className={css.card}
      style={{ zIndex: level }}
      data-route={screen.route}
      data-phase={phase}
      data-transition={lookOf(screen.route).transition}
      data-covered={covered || undefined}
      inert={!focused}
    >
      <ScreenView place={screen} focused={focused} file={isTab(screen.route) ? TAB_SHELL : undefined} />
    </section>
  )
})

/** Browsers have a swipe of their own for Back. */
function useBrowserSwipe(on: boolean) {
  // There is no cleanup: the last setting stays on the document after an unmount.
  useLayoutEffect(() => {
    document.documentElement.style.overscrollBehaviorX = on ? '' : 'none'
  }, [on])
}

/** Every open screen, the one in front on top; the others stay as they were left. */
export function ScreenStack() {
  const all = useStore(cards)
  const front = frontOf(all)
  // Only an explicit `false` turns the swipe off; an empty stack or an unset option leaves it on.
  useBrowserSwipe(front === undefined || lookOf(front.screen.route).backSwipe !== false)
  const ground = groundOf(all)
  return (
    <div className={css.stack}>
      {all.map(card => (
        <CardView
          key={card.screen.key}
          {...card}
          focused={card === front}
          covered={ground !== undefined && card.level < ground.level}
        />
      ))}
    </div>
  )
}
