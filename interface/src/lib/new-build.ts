import { callAudioBusy, recordingAudioBusy } from './audio/focus'
import { request } from './net/request'
import { isPageHeld } from './page-guard'
import { later } from './timers'

// A page that stays open for days wants files that newer builds have taken away. Then it begins anew by itself.

/** What is typed while a page loads goes nowhere. */
const TYPING_MS = 3000
const LOOK_MS = 1000
const JUST_LOADED_MS = 60_000

type Field = HTMLInputElement | HTMLTextAreaElement
/** What a person wrote into; a field whose words outlive the page has `data-kept`. */
const written = new Set<Field>()
let typedAt = Number.NEGATIVE_INFINITY

function noteTyping({ target }: Event) {
  typedAt = performance.now()
  const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  if (isField && target.dataset.kept === undefined && target.enterKeyHint !== 'search') written.add(target)
}

function hasWords() {
  for (const field of written) if (!field.isConnected || !field.value) written.delete(field)
  return written.size > 0
}

/** Somebody may draw on a photo there. */
const isSheetOpen = () => document.querySelector('dialog[open]') !== null

const wouldTakeAway = () =>
  callAudioBusy() || recordingAudioBusy() || isPageHeld() || isSheetOpen() || hasWords()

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
  reloadOnceFree()
}

function reloadOnceFree() {
  if (wouldTakeAway() || performance.now() - typedAt < TYPING_MS) later(LOOK_MS, reloadOnceFree)
  else location.reload()
}

export function followBuilds() {
  addEventListener('input', noteTyping, { capture: true, passive: true })
  // The bundler tells so of each part that doesn't load.
  addEventListener('vite:preloadError', () => void beginAnew())
}
