export const isEditable = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))

/** Safari ends a composition before it tells of the key that did it; only this code gives it away. */
const COMPOSED = 229

/** Whether the key belongs to an input method, as the Enter that accepts its word does. */
export const isComposing = (event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>) =>
  event.isComposing || event.keyCode === COMPOSED

type Letter = Pick<KeyboardEvent, 'key' | 'code'>

/** The small letter that a key means with Ctrl or Cmd: a keyboard without Latin letters has them by their place. */
export function commandLetter({ key, code }: Letter): string | undefined {
  const letter = key.toLowerCase()
  return /^[a-z]$/.test(letter) ? letter : /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase()
}
