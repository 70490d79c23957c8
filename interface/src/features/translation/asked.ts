/*
 * Decides when to ask for translations on demand, for messages and comments alike. A menu learns
 * from the cached entry what to offer, and a press then translates or flips between the two texts.
 * The automatic side gathers changes, sends the newest texts in portions and reads the error codes
 * to go on, wait or stop. Both sides share the cache entries, so neither asks for what is already
 * there.
 */
import { currentText } from '@/i18n/i18n'
import { inChunks } from '@/lib/chunks'
import { errorText } from '@/lib/errors/errors'
import type { MessengerApi } from '@/lib/messenger/api'
import { isDraft } from '@/lib/messenger/ids'
import { later } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { worthTranslating } from '@/lib/translate/guess'
import { mtAvailable, mtEntry, mtKey, toggleShown, translateItems } from '@/lib/translate/translations'

/** A message, or a comment. */
export type Translatable = { id: string; body: string; mine: boolean; editedAt?: string | null }
export type Kind = 'message' | 'comment'
/** What the menu offers. */
export type Offer = 'translate' | 'original' | 'translation' | null

const mayAsk = ({ id, body, mine }: Translatable, target: string) =>
  mtAvailable() && !mine && !isDraft(id) && worthTranslating(body, target)

export function offerFor(kind: Kind, item: Translatable, target: string | null): Offer {
  if (!target) return null
  const entry = mtEntry(mtKey(kind, target, item))
  if (entry?.phase === 'done') return entry.shown ? 'original' : 'translation'
  if (entry?.phase === 'loading' || entry?.phase === 'same') return null
  // Nothing was asked yet, or it failed: after an error the offer to translate comes back.
  return mayAsk(item, target) ? 'translate' : null
}

const tellFailure = (error: unknown) =>
  showToast({ text: errorText(error, currentText().chat.translateFailed) })

/** Does what was offered. */
export async function translateOrTurn(api: MessengerApi, kind: Kind, item: Translatable, target: string) {
  const key = mtKey(kind, target, item)
  // A finished translation is only flipped, without a request.
  if (mtEntry(key)?.phase === 'done') return toggleShown(key)
  try {
    const { [item.id]: entry } = await translateItems(api, kind, target, [item])
    if (entry?.phase === 'same') showToast({ text: currentText().chat.translateSame })
    if (entry?.phase === 'error') tellFailure(entry.code)
  } catch (error) {
    tellFailure(error)
  }
}

/**
 * Of 50 untranslated messages the last 30 are looked at, and they go out as 20 and 10.
 */
const NEWEST = 30
const AT_ONCE = 20
const SETTLE_MS = 400
const BUSY_MS = 30_000

type Newest = { api: MessengerApi; target: string; items: readonly Translatable[] }

/** Translates the newest of a chat as they come, while it is switched on. */
export function createAuto(kind: Kind) {
  let newest: Newest | null = null
  let stopped = false
  /** The server was busy: what it refused is tried again. */
  let retries = false
  let stopTimer = () => {}
  let stopWaiting = () => {}

  function stopFor(code?: string) {
    // Only the first failure that stops is told. Several portions may fail together, and each
    // would show its own toast.
    if (!stopped && code) tellFailure(code)
    stopped = true
  }

  function judge(codes: readonly string[]) {
    const final = ['mt_limit', 'mt_unavailable'].find(code => codes.includes(code))
    if (final) return stopFor(final)
    if (!codes.includes('mt_busy')) return
    // A later busy answer replaces the wait, so the 30 seconds count from the last one.
    stopWaiting()
    stopWaiting = later(BUSY_MS, () => {
      retries = true
      plan()
    })
  }

  function run({ api, target, items }: Newest) {
    // An item that has an entry is passed over, whether it is loading, done or failed. Those
    // refused as busy are let in again once retries is set.
    const wanted = items.slice(-NEWEST).filter(item => {
      const entry = mtEntry(mtKey(kind, target, item))
      const isRetry = retries && entry?.phase === 'error' && entry.code === 'mt_busy'
      return (!entry || isRetry) && mayAsk(item, target)
    })
    for (const some of inChunks(wanted, AT_ONCE))
      translateItems(api, kind, target, some).then(
        answers => judge(Object.values(answers).map(entry => (entry.phase === 'error' ? entry.code : ''))),
        () => stopFor(),
      )
  }

  function plan() {
    // Each change starts the 400 ms anew, so a burst of messages ends in one run with the newest
    // list. With null the pending run is dropped.
    stopTimer()
    const next = newest
    if (next && !stopped && mtAvailable()) stopTimer = later(SETTLE_MS, () => run(next))
  }

  return {
    /** After each change; null: nothing is to be translated by itself. */
    see(next: Newest | null) {
      newest = next
      if (!next) stopWaiting()
      plan()
    },
    /** After the person has switched it anew. */
    startOver() {
      // Starts nothing by itself: the next see makes the plan.
      stopped = false
      retries = false
    },
  }
}
