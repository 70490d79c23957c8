/*
 * Runs a paged GIF search for the current words and hands back the items, the state and ways to
 * retry or go on. Each request goes through `ask`, which aborts the one before it, so the
 * controller in the ref decides whose answer may touch the state. New words or another language
 * make a new `ask`, and the effect then starts over at offset 0.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { type GifItem, searchGifs } from '@/lib/gifs/search'
import { onNetworkBack } from '@/lib/net-wake'
import { later } from '@/lib/timers'

const QUIET_MS = 450

type Found = { items: readonly GifItem[]; next: number | null; loading: boolean; error: unknown }

const nothing: Found = { items: [], next: null, loading: true, error: null }

/** What fits the words, page by page; without words, what many people send. Only the last question is answered. */
export function useGifSearch(words: string) {
  const { uiLanguage: language } = useI18n()
  const [found, show] = useState(nothing)
  const asking = useRef<AbortController>(null)

  const ask = useCallback(
    async (offset: number) => {
      asking.current?.abort()
      asking.current = new AbortController()
      const { signal } = asking.current
      const tell = (step: (now: Found) => Partial<Found>) => {
        // An aborted request may still settle; this check keeps both its items and its error out
        // of the state.
        if (!signal.aborted) show(now => ({ ...now, loading: false, error: null, ...step(now) }))
      }
      tell(() => ({ loading: true }))
      try {
        const { items, next } = await searchGifs(words, offset, language, signal)
        tell(now => {
          // Pages may overlap: with a and b on show, a later page of b and c adds only c. Offset 0
          // replaces the list instead.
          const known = new Set(offset ? now.items.map(({ id }) => id) : [])
          const more = items.filter(({ id }) => !known.has(id))
          return { items: offset ? [...now.items, ...more] : more, next }
        })
      } catch (error) {
        // A failed later page keeps the items and `next`, so `retry` asks for that same page. A
        // failed first page empties the list, which sends `retry` back to offset 0.
        tell(now => ({ error, ...(!offset && { items: now.items.slice(0, 0), next: null }) }))
      }
    },
    [words, language],
  )

  useEffect(() => {
    const begin = () => void ask(0)
    // Only typed words wait for a pause; without words the request goes out at once and there is
    // no timer to stop.
    const stop = words.trim() ? later(QUIET_MS, begin) : begin()
    return () => {
      stop?.()
      asking.current?.abort()
      // The old items stay on show until the new answer comes, but `loading` already keeps `more`
      // from asking with the old `next`.
      show(now => ({ ...now, loading: true, error: null }))
    }
  }, [ask, words])

  const { items, next, loading, error } = found
  const retry = useCallback(() => void ask(items.length ? (next ?? 0) : 0), [ask, items, next])
  useEffect(() => (error ? onNetworkBack(retry) : undefined), [error, retry])
  return {
    items,
    loading,
    error,
    retry,
    more() {
      if (!loading && !error && next !== null) void ask(next)
    },
  }
}
