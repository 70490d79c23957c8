import { isEditable } from './keys'
import { isLocked, onLockEngaged } from './lock/lock'
import { onAccountLeft } from './messenger/account-scope'
import { later } from './timers'

/** What has come takes the focus a moment later: after some turns, as a busy page runs late timers first. */
const TURNS = 5
const TURN_MS = 30

/** How many views that somebody has asked for are on their way. */
let coming = 0
let typed = ''
let stopSettling = () => {}

const turnAway = () => {
  typed = ''
}

/** It takes letters without a field, and Enter between them. */
const isGrid = (target: EventTarget | null) =>
  target instanceof Element && target.matches('[role=application]')

/** A grid or an open chat takes what is typed, from its first letter on. */
function tell(target: Element, key = typed[0]) {
  if (typed) target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
}

function hear(event: KeyboardEvent) {
  const { key } = event
  const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
  if (isCommand || isEditable(event.target) || isGrid(event.target) || isLocked()) return
  // The accent of the next letter: an open chat would take the keyboard for it.
  if (key === 'Dead') return event.stopPropagation()
  if (/^(Tab|Escape|Arrow)/.test(key)) turnAway()
  // Before any letter a space presses what has the focus.
  if (key.length === 1 && (typed || key !== ' ')) typed += key
  else if (typed && key === 'Backspace') typed = typed.slice(0, -1)
  else if (!typed || key !== 'Enter') return
  event.preventDefault()
  event.stopPropagation()
}

function handOver({ target }: FocusEvent) {
  // It may not listen yet.
  if (isGrid(target)) queueMicrotask(() => tell(target as Element))
  if (!typed || !isEditable(target)) return
  const words = { inputType: 'insertText', data: typed, bubbles: true, cancelable: true }
  turnAway()
  // Whoever gave it the focus may choose its text first.
  queueMicrotask(() => {
    if (target.dispatchEvent(new InputEvent('beforeinput', words)))
      document.execCommand('insertText', false, words.data)
  })
}

/** No field has come: an open chat takes all from its first letter on, a passcode digit by digit. */
async function end() {
  removeEventListener('keydown', hear, true)
  for (const key of typed) {
    tell(document.body, key)
    // A view draws between two digits.
    await null
  }
  turnAway()
}

function settle(turns = TURNS) {
  stopSettling = later(TURN_MS, () => (turns > 1 ? settle(turns - 1) : void end()))
}

globalThis.addEventListener?.('focusin', handOver)
globalThis.addEventListener?.('pointerdown', turnAway, true)
onLockEngaged(turnAway)
onAccountLeft(turnAway)

/** For a view that hears keys without a field: what it would do with them can't wait until it has settled. */
export function hearsKeys() {
  if (coming) return
  stopSettling()
  void end()
}

/**
 * For a view that somebody has asked for and that isn't there yet: until the answer is called, what they type waits
 * for its field.
 */
export function typeAhead(): () => void {
  stopSettling()
  coming++
  addEventListener('keydown', hear, true)
  return () => {
    coming--
    if (!coming) settle()
  }
}
