import { isComposing } from '@/lib/keys'

type Key = { key: string; shiftKey: boolean; repeat: boolean; isComposing: boolean; keyCode: number }

/**
 * Where the key was pressed: in the text, with nothing in focus, on something that Enter presses, or in what lies over
 * all this.
 */
export type EnterPlace = 'field' | 'blank' | 'control' | 'outside'

/** What Enter does wherever a text is about to be sent. `swallow`: the key is held down and has sent already. */
export function sheetEnter(event: Key, place: EnterPlace): 'send' | 'swallow' | 'pass' {
  if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return 'pass'
  if (place === 'control' || place === 'outside') return 'pass'
  return event.repeat ? 'swallow' : 'send'
}
