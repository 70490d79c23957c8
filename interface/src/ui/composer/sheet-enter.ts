type Key = { key: string; shiftKey: boolean; repeat: boolean; isComposing: boolean; keyCode: number }

/**
 * Where the key was pressed: in the text, with nothing in focus, on something that Enter presses, or in what lies over
 * all this.
 */
export type EnterPlace = 'field' | 'blank' | 'control' | 'outside'

/** Safari ends a composition before it tells of the Enter that did it; only this code gives it away. */
const COMPOSED = 229

/** What Enter does wherever a text is about to be sent. `swallow`: the key is held down and has sent already. */
export function sheetEnter(event: Key, place: EnterPlace): 'send' | 'swallow' | 'pass' {
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing || event.keyCode === COMPOSED)
    return 'pass'
  if (place === 'control' || place === 'outside') return 'pass'
  return event.repeat ? 'swallow' : 'send'
}
