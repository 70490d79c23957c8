import { useEffect, useEffectEvent } from 'react'
import { cacheOwner } from '@/lib/accounts/owner'
import { restored } from '@/lib/drafts/last-writes'
import { readsGateChanged, setReadsProbe } from '@/lib/reads-gate'
import { createStore, type Readable, useStore } from '@/lib/store'
import { watchAway } from './away'
import { type AutoLock, DEFAULT_AUTO_LOCK, dueOnReturn, PASSCODE_MIN } from './config'
import { checkpointFailures, lockedOut, triesLeft, waitLeft } from './failures'
import { moment } from './moment'
import {
  forgetRecords,
  keepConfig,
  keepFailures,
  lockRecords,
  readRecords,
  readVerifier,
  watchRecords,
} from './records'

export type LockSnapshot = {
  /** The person uses the lock. */
  enabled: boolean
  locked: boolean
  /** The content is hidden while the app is away. */
  covered: boolean
  /** Counts the times that the app was locked. */
  episode: number
  /** A call on screen holds the lock open. */
  call: boolean
  /** Unlocking by fingerprint or face was given up. */
  bioReset: boolean
  digits: number
  autoLock: AutoLock
  /** When the present wait ends by the page's own clock, `performance.now()`; 0 without one. */
  waitUntil: number
  triesLeft: number
  /** No code is accepted any more. */
  lockedOut: boolean
}

type Changes = Partial<Pick<LockSnapshot, 'locked' | 'covered' | 'bioReset'>>

let leftAt: number | null = null
let callHold: symbol | null = null
const engagedListeners = new Set<() => void>()

function snapshotWith({ locked = false, covered = false, bioReset = false }: Changes, episode: number) {
  const { config, failures } = lockRecords()
  const now = moment()
  const wait = waitLeft(failures, now)
  const out = config !== null && lockedOut(failures)
  return {
    enabled: config !== null,
    locked: config !== null && locked,
    covered: config !== null && covered,
    episode,
    call: callHold !== null,
    bioReset,
    digits: config?.digits ?? PASSCODE_MIN,
    autoLock: config?.autoLock ?? DEFAULT_AUTO_LOCK,
    waitUntil: wait && !out ? now.mono + wait : 0,
    triesLeft: triesLeft(failures),
    lockedOut: out,
  }
}

const starts = lockRecords().config !== null
const snapshot = createStore<LockSnapshot>(snapshotWith({ locked: starts }, Number(starts)))

/** A page that loads is locked before it draws anything. */
export const lockSnapshot: Readable<LockSnapshot> = snapshot
export const useAppLock = () => useStore(snapshot)

/** Shortcuts, menu commands and whatever else listens on the whole window ask this first. */
export const isLocked = () => snapshot.get().locked

/** Tells what has changed, and what the records say by now. */
export function publishLock(changes: Changes = {}) {
  const before = snapshot.get()
  const next = snapshotWith({ ...before, ...changes }, before.episode)
  // Gone with the accounts, from another tab: this page may still hold what it showed.
  if (before.locked && !next.enabled && changes.locked !== false && !cacheOwner()) return location.reload()
  const engaged = next.locked && !before.locked
  snapshot.set(engaged ? { ...next, episode: before.episode + 1 } : next)
  if (engaged) for (const listener of [...engagedListeners]) listener()
  readsGateChanged()
}

/** Tells the start of each time that the app is locked, but for the one with which a page begins. */
export function onLockEngaged(engaged: () => void): () => void {
  const own = () => engaged()
  engagedListeners.add(own)
  return () => void engagedListeners.delete(own)
}

/** For menus and the like, while they are open. */
export function useCloseOnLock(open: boolean, close?: () => void) {
  const latest = useEffectEvent(() => close?.())
  useEffect(() => (open ? onLockEngaged(() => latest()) : undefined), [open])
}

/**
 * The call screen is shown in place of the lock screen until the answer is called. Hold it from a layout
 * effect, or the lock screen shows for a moment.
 */
export function holdCallOverLock(): () => void {
  const mine = Symbol('call')
  callHold = mine
  publishLock()
  return () => {
    if (callHold !== mine) return
    callHold = null
    publishLock()
  }
}

/** Turns the lock off: the person wants to, or nobody is signed in on this device any more. */
export function resetAppLock() {
  forgetRecords()
  publishLock({ locked: false, covered: false, bioReset: false })
}

/** A lock whose code is gone would keep everybody out. */
function dropWithoutCode() {
  try {
    if (lockRecords().config && readVerifier() === null) resetAppLock()
  } catch {
    // What can't be read may well be there.
  }
}

function comeBack() {
  const { config } = lockRecords()
  const due = config !== null && dueOnReturn(config.autoLock, leftAt, Date.now())
  leftAt = null
  publishLock({ covered: false, locked: snapshot.get().locked || due })
  dropWithoutCode()
}

function leave() {
  leftAt ??= Date.now()
  publishLock({ covered: true, locked: snapshot.get().locked || lockRecords().config?.autoLock === 0 })
}

/** So that the next page goes on from here. */
function noteWait() {
  readRecords()
  const { config, failures } = lockRecords()
  // Turned off in another tab, whose other removals this one may not see yet.
  if (!config) return
  const measured = checkpointFailures(failures, moment())
  if (measured !== failures) keepFailures(measured)
}

export function handleAppState(state: 'active' | 'background') {
  if (state === 'active') {
    readRecords()
    return comeBack()
  }
  noteWait()
  leave()
}

/** With Velmo in front nothing else tells that the person was away. */
export function noteAbsence(since: number) {
  if (leftAt !== null) return
  leftAt = since
  handleAppState('active')
}

/** Whoever takes files and pictures hears of them on the whole window, where nothing lies in the way. */
function refuseInput(): () => void {
  const stop = new AbortController()
  const refuse = (event: Event) => {
    if (!isLocked()) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  for (const type of ['paste', 'dragenter', 'dragover', 'drop'])
    window.addEventListener(type, refuse, { capture: true, signal: stop.signal })
  return () => stop.abort()
}

let running = false

/** Locks when the person has been away, and follows other tabs, until the answer is called. */
export function startAppLock(): () => void {
  if (running) return () => {}
  running = true
  const stops = [
    watchAway(away => handleAppState(away ? 'background' : 'active')),
    watchRecords(publishLock),
    refuseInput(),
  ]
  window.addEventListener('pagehide', noteWait)
  dropWithoutCode()
  return () => {
    running = false
    window.removeEventListener('pagehide', noteWait)
    for (const stop of stops) stop()
  }
}

export function setAutoLock(autoLock: AutoLock) {
  const { config } = lockRecords()
  if (!config) return
  keepConfig({ ...config, autoLock })
  publishLock()
}

// The browser may have been killed before the disk had the code: then this page has begun open. Another tab may have
// been the one that found it.
void restored.then(() => {
  if (starts) return
  readRecords()
  if (lockRecords().config) publishLock({ locked: true })
})

// While away the gate closes by itself once the delay is over, before the return locks.
setReadsProbe(() => {
  const { config } = lockRecords()
  return config !== null && (snapshot.get().locked || dueOnReturn(config.autoLock, leftAt, Date.now()))
})
