import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { commandLetter, isEditable } from '@/lib/keys'
import { worksWithoutFinger } from '@/lib/last-press'
import { isLocked } from '@/lib/lock/lock'
import { useFocused } from '@/router/router'
import type { ComposerHandle } from '@/ui/composer/composer-props'
import { focusLatestStop } from '@/ui/kit/TabStop'
import { endWritingAhead } from './write-ahead'

const PAGES: Record<string, number> = { PageUp: 1, PageDown: -1 }

/** A letter, or what the clipboard has. */
function isText(event: KeyboardEvent) {
  const { key } = event
  const command = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
  return command ? commandLetter(event) === 'v' : key === 'Dead' || (key.length === 1 && key !== ' ')
}

type Place = {
  composer: RefObject<ComposerHandle | null>
  /** A letter came while something else had the focus. */
  onText?: () => void
  onPage?: (pages: number) => void
}

/** Who opens a chat or comments can write at once, and goes on writing whatever they have clicked meanwhile. */
export function useCaret({ composer, onText, onPage }: Place) {
  const inFront = useFocused()

  // No letter may come between the two fields.
  useLayoutEffect(() => {
    if (endWritingAhead()) composer.current?.takeCaret()
  }, [composer])
  const come = useEffectEvent(() => {
    if (worksWithoutFinger() && !isEditable(document.activeElement)) composer.current?.takeCaret()
  })
  useEffect(() => {
    come()
    return focusLatestStop
  }, [])

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const { target, key } = event
    if (event.defaultPrevented || isLocked() || document.querySelector('[aria-modal="true"]')) return
    if (!isEditable(target)) {
      // The letter itself arrives after this, wherever the focus then is.
      if (!isText(event) || !composer.current) return
      composer.current.takeCaret()
      onText?.()
    } else if (onPage && PAGES[key] && !event.shiftKey && composer.current?.has(target)) {
      event.preventDefault()
      onPage(PAGES[key])
    }
  })
  useEffect(() => {
    if (!inFront) return
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [inFront])
}
