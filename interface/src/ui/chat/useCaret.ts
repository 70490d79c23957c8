import { useEffect, useEffectEvent } from 'react'
import { commandLetter, isEditable } from '@/lib/keys'
import { worksWithoutFinger } from '@/lib/last-press'
import { isLocked } from '@/lib/lock/lock'
import { useFocused } from '@/router/router'
import { focusLatestStop } from '@/ui/kit/TabStop'
import type { ChatBody } from './chat-body'

const PAGES: Record<string, number> = { PageUp: 1, PageDown: -1 }

/** A letter, or what the clipboard has. */
function isText(event: KeyboardEvent) {
  const { key } = event
  const command = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
  return command ? commandLetter(event) === 'v' : key === 'Dead' || (key.length === 1 && key !== ' ')
}

/** Who opens a chat can write at once, and goes on writing whatever they have clicked meanwhile. */
export function useCaret(body: ChatBody) {
  const focused = useFocused()
  const covered = body.use(now => now.covered)
  const inFront = focused && !covered

  const come = useEffectEvent(() => {
    if (worksWithoutFinger() && !isEditable(document.activeElement)) body.composer.current?.takeCaret()
  })
  useEffect(() => {
    come()
    return focusLatestStop
  }, [])

  useEffect(() => {
    if (!inFront) return
    const onKey = (event: KeyboardEvent) => {
      const { target, key } = event
      if (event.defaultPrevented || isLocked() || document.querySelector('[aria-modal="true"]')) return
      if (!isEditable(target)) {
        // The letter itself arrives after this, wherever the focus then is.
        if (!isText(event) || !body.composer.current) return
        body.composer.current.takeCaret()
        body.close('menu')
      } else if (PAGES[key] && !event.shiftKey && body.composer.current?.has(target)) {
        event.preventDefault()
        body.list.current?.page(PAGES[key])
      }
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [body, inFront])
}
