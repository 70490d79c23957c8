import { type RefObject, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { errorText } from '@/lib/errors/errors'
import { every } from '@/lib/timers'
import type { Card } from '../desk'
import { type ContextMessage, type Evidence, readContext, readMedia } from './evidence'

/** Before the links run out. */
const FRESH_MS = 9 * 60_000

type Found = { media?: readonly Evidence[]; context?: readonly ContextMessage[]; error?: string }

/** Once seen, a card that is scrolled past asks no more. */
function useInView(box: RefObject<HTMLElement | null>) {
  const [seen, see] = useState(false)
  useEffect(() => {
    const watch = new IntersectionObserver(entries => see(entries.at(-1)!.isIntersecting))
    watch.observe(box.current!)
    return () => watch.disconnect()
  }, [box])
  return seen
}

/** What a report is about, asked for while its card can be seen. `after`: grows with each deed about it. */
export function useEvidence(card: Card, after: number, box: RefObject<HTMLElement | null>): Found {
  const { mod } = useI18n().text
  const [found, setFound] = useState<Found>({})
  const asked = useRef<{ at: number; state?: unknown }>({ at: 0 })
  const seen = useInView(box)
  const { id, closed, removed, message_id, message_type: type, conversation_id } = card
  const kind = message_id
    ? (type ?? 'text') === 'text'
      ? null
      : 'media'
    : conversation_id
      ? 'context'
      : null
  // Links from before a message was taken down open nothing, whichever card about it that was done from.
  const state = kind === 'media' ? removed : after

  useEffect(() => {
    if (!seen || closed || !kind) return
    async function ask() {
      const mine = { at: Date.now(), state }
      asked.current = mine
      const next = await (kind === 'context'
        ? readContext(id).then(context => ({ context }))
        : mediaOf()
      ).catch(
        // A report without its context still says what it is about.
        error => (kind === 'media' ? { error: errorText(error, mod.mediaFailed) } : {}),
      )
      if (asked.current === mine) setFound(next)
    }
    async function mediaOf(): Promise<Found> {
      const media = await readMedia(id, type)
      return media?.length === 0 ? { error: mod.mediaFailed } : { media: media ?? [] }
    }
    const { at, state: before } = asked.current
    if (before !== state || Date.now() - at > FRESH_MS) void ask()
    return every(FRESH_MS, () => void ask())
  }, [seen, closed, kind, id, type, state, mod])
  return found
}
