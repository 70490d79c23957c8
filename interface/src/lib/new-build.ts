import { callAudioBusy } from './audio/focus'
import { request } from './net/request'
import { isPageHeld } from './page-guard'
import { every } from './timers'

// A page that stays open for days wants files that newer builds have taken away. Then it begins anew by itself.

const UNTOUCHED_MS = 3000
const LOOK_MS = 1000
const JUST_LOADED_MS = 60_000

type Field = HTMLInputElement | HTMLTextAreaElement
/** What a person wrote into; a field whose words outlive the page has `data-kept`. */
const written = new Set<Field>()
let touchedAt = 0

function noteTyping({ target }: Event) {
  const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  if (isField && target.dataset.kept === undefined) written.add(target)
}

function hasWords() {
  for (const field of written) if (!field.isConnected || !field.value) written.delete(field)
  return written.size > 0
}

const wouldTakeAway = () => callAudioBusy() || isPageHeld() || hasWords()

const firstScript = (page: Document) => page.querySelector('script[type=module][src]')?.getAttribute('src')

async function isOutdated(): Promise<boolean> {
  const answer = await request('/', { cache: 'no-store' })
  const newest = firstScript(new DOMParser().parseFromString(await answer.text(), 'text/html'))
  return answer.ok && newest !== undefined && newest !== firstScript(document)
}

/** A reload that found no newer page won't find it the next time either. */
function hasJustReloaded() {
  const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return start?.type === 'reload' && performance.now() < JUST_LOADED_MS
}

let asking = false

async function beginAnew() {
  if (asking || hasJustReloaded()) return
  asking = true
  const outdated = await isOutdated().catch(() => false)
  if (!outdated) {
    asking = false
    return
  }
  if (!wouldTakeAway()) return location.reload()
  every(LOOK_MS, () => {
    if (!wouldTakeAway() && performance.now() - touchedAt > UNTOUCHED_MS) location.reload()
  })
}

export function followBuilds() {
  const touch = () => {
    touchedAt = performance.now()
  }
  for (const type of ['pointerdown', 'keydown'])
    addEventListener(type, touch, { capture: true, passive: true })
  addEventListener('input', noteTyping, { capture: true, passive: true })
  // The bundler tells so of each part that doesn't load.
  addEventListener('vite:preloadError', () => void beginAnew())
}
