import { wasLeft } from '@/lib/accounts/owner'
import { accountHere, onAccountLeft } from '@/lib/messenger/account-scope'
import { isPlain } from '@/lib/messenger/untrusted'
import { randomLetters } from '@/lib/random-letters'
import { onAnyStoredElsewhere, pageKeys, storage } from '@/lib/storage/storage'
import { later } from '@/lib/timers'
import { restored, storeSafely } from './last-writes'
import { hold, holdIfFree } from './tab-holds'
import { unsentArea } from './unsent-texts'

// What the words in a field are for, as an answer or an edit with its new words. Each lies under a key of its own that its
// tab holds, so no other tab opens it or writes over it.

const COLLECT_MS = 600
/** Until the other tabs see what was written. */
const SPREAD_MS = 100

type Kept = { place: string; text: string; letOthers: () => void }

/** By key: those of this page. */
const kept = new Map<string, Kept>()
const waiting = new Map<string, { area: string; read: () => object[] }>()
let stopWaiting: (() => void) | null = null
/** Keys of what earlier pages and other tabs have stored. */
let found: string[] | null = null

const areaHere = () => `${unsentArea(accountHere() ?? '')}begun.`

/** `read` gives all that is begun in this place; it is stored soon, or when the page or the account is left. */
export function keepBegun(place: string, read: () => object[]) {
  waiting.set(place, { area: areaHere(), read })
  stopWaiting ??= later(COLLECT_MS, commit)
}

function commit() {
  stopWaiting?.()
  stopWaiting = null
  const changed = [...waiting]
  waiting.clear()
  // Signed out: nothing of it may stay.
  if (wasLeft()) return
  for (const [place, { area, read }] of changed) store(place, area, read())
}

function letGo(key: string) {
  later(SPREAD_MS, kept.get(key)!.letOthers)
  kept.delete(key)
}

function store(place: string, area: string, all: object[]) {
  const keys = [...kept].flatMap(([key, one]) => (one.place === place ? key : []))
  for (const begun of all) {
    const key = keys.shift() ?? area + randomLetters()
    const text = JSON.stringify({ place, begun })
    const before = kept.get(key)
    if (before?.text === text) continue
    kept.set(key, { place, text, letOthers: before?.letOthers ?? hold(key) })
    storeSafely(key, text)
  }
  for (const key of keys) {
    storeSafely(key, null)
    letGo(key)
  }
}

/** As it was stored: look at each field before you use it. */
type Stored = Record<string, unknown>

function read(key: string): { place: string; begun: Stored } | null {
  const stored = storage.getJson<unknown>(key, null)
  if (!isPlain(stored)) return null
  const { place, begun } = stored
  if (typeof place === 'string' && isPlain(begun)) return { place, begun }
  // An older version stored the edited message alone, under its chat's name.
  const [, chatKey] = key.split('.edit.')
  return chatKey ? { place: chatKey, begun: { editing: stored } } : null
}

function keysHere(): string[] {
  const area = unsentArea(accountHere() ?? '')
  const isBegun = (key: string) => key.startsWith(`${area}begun.`) || key.startsWith(`${area}edit.`)
  return (pageKeys() ?? []).filter(isBegun)
}

/** All that is begun anywhere, also in other tabs. */
export function begunEverywhere() {
  commit()
  return keysHere().flatMap(key => read(key) ?? [])
}

/** What an earlier page has left in one place goes on in the other. */
export async function moveLeft(from: string, to: string) {
  const area = areaHere()
  for (const key of keysHere()) {
    if (kept.has(key) || read(key)?.place !== from) continue
    const letOthers = await holdIfFree(key)
    const stored = letOthers && read(key)
    if (stored?.place === from && area === areaHere())
      storeSafely(key, JSON.stringify({ ...stored, place: to }))
    if (letOthers) later(SPREAD_MS, letOthers)
  }
}

/** What a page that is closed by now, or the account when it was here last, has left begun in this place. */
export async function takeBegun(place: string, fits: (begun: Stored) => boolean): Promise<Stored | null> {
  const area = areaHere()
  await restored
  found ??= keysHere()
  for (const key of found) {
    if (kept.has(key) || read(key)?.place !== place) continue
    const letOthers = await holdIfFree(key)
    if (!letOthers) continue
    // Another tab may have ended it meanwhile.
    const begun = read(key)?.begun
    if (begun && area === areaHere() && fits(begun)) {
      kept.set(key, { place, text: storage.get(key)!, letOthers })
      return begun
    }
    letOthers()
  }
  return null
}

onAnyStoredElsewhere(key => {
  if (!key || key.startsWith(areaHere())) found = null
})

// The keys name their account, so the last words still find their place.
onAccountLeft(() => {
  commit()
  for (const key of kept.keys()) letGo(key)
  found = null
})

if (typeof document !== 'undefined') {
  document.addEventListener('visibilitychange', () => document.visibilityState === 'hidden' && commit())
  window.addEventListener('pagehide', commit)
}
