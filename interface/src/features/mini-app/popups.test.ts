/*
 * Checks that a popup gets at most one answer and which one. Fake timers stand in for the delay
 * after a dismissal, and a dialog host that merely records requests lets each test press, close or
 * replace a dialog by hand. `shown` collects the dialogs, `answers` the ids that the page would
 * get.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type DialogRequest, setDialogHost } from '@/lib/dialogs'
import { createPopups } from './popups'
import type { PopupButton } from './protocol'

const words = { title: 'App', cancel: 'Cancel', close: 'Close' }
const yes: PopupButton = { id: 'yes', type: 'ok', text: '' }
const no: PopupButton = { id: 'no', type: 'cancel', text: '' }
const burn: PopupButton = { id: 'burn', type: 'destructive', text: 'Burn' }

let shown: DialogRequest[]
let answers: (string | undefined)[]
let popups: ReturnType<typeof createPopups>
const ask = (buttons: PopupButton[], quiet = false) =>
  popups.open({ kind: 'popup', title: '', message: 'Well?', buttons }, words, quiet)

beforeEach(() => {
  vi.useFakeTimers()
  shown = []
  answers = []
  popups = createPopups(id => answers.push(id))
  setDialogHost(request => {
    shown.push(request)
    // Closing does nothing here: the tests call `onClose` themselves.
    return () => {}
  })
})
afterEach(() => {
  setDialogHost(null)
  vi.useRealTimers()
})

// Each row has its name, the buttons, what happens to the dialog and the id expected. The way out
// isn't among `choices`, so `choices[0]` is `yes`.
it.each<[string, PopupButton[], (dialog: DialogRequest) => void, string | undefined]>([
  ['a pressed button', [yes, no], ({ choices }) => choices[0]!.onPress!(), 'yes'],
  ['a dismissal with a way out', [yes, burn, no], ({ onClose }) => onClose!(), 'no'],
  ['a dismissal without one', [yes, burn], ({ onClose }) => onClose!(), undefined],
  ['what only tells something', [no], ({ onClose }) => onClose!(), 'no'],
  ['a dialog of the messenger in its place', [yes, no], ({ onReplaced }) => onReplaced!(), 'no'],
  ['another screen in front', [yes, no], () => popups.dismiss(), 'no'],
])('answers %s once', (_, buttons, act, wanted) => {
  ask(buttons)
  act(shown[0]!)
  vi.advanceTimersByTime(1000)
  // A late second close must add no answer.
  shown[0]!.onClose!()
  vi.advanceTimersByTime(1000)
  expect(answers).toEqual([wanted])
})

it('never answers a popup that another one of the page has replaced', () => {
  ask([yes, no])
  shown[0]!.onClose!()
  // One millisecond short of the 350 after which the dismissal would be answered with 'no'.
  vi.advanceTimersByTime(349)
  ask([burn])
  // The old dialog may report late; its popup no longer waits, so this stays without effect.
  shown[0]!.onReplaced!()
  vi.advanceTimersByTime(1000)
  expect(answers).toEqual([])
  shown[1]!.choices[0]!.onPress!()
  expect(answers).toEqual(['burn'])
})

it('shows nothing of a covered page, nor of one that asks without end', () => {
  ask([yes, no], true)
  vi.advanceTimersByTime(350)
  expect([shown.length, answers]).toEqual([0, ['no']])
  for (let at = 0; at < 100; at++) {
    ask([yes])
    vi.advanceTimersByTime(350)
  }
  // The covered popup counted as the first of the five allowed in ten seconds, which leaves four.
  // Refused ones count too, so asking on every 350 ms never frees a place.
  expect(shown).toHaveLength(4)
  // Ten seconds of silence empty the count, and the next one is shown.
  vi.advanceTimersByTime(10_000)
  ask([yes])
  expect(shown).toHaveLength(5)
})
