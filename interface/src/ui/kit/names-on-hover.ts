const REACHABLE = '[tabindex="0"], [data-item], [aria-disabled]'

/** A button that shows only an icon or a letter says what it is once the mouse rests on it. */
function nameButton({ target }: Event) {
  const button = (target as Element).closest<HTMLElement>('button[aria-label]')
  if (!button?.matches(REACHABLE) || (button.textContent ?? '').trim().length > 1) return
  const name = button.getAttribute('aria-label')!
  if (button.title !== name) button.title = name
}
globalThis.document?.addEventListener('pointerover', nameButton, { passive: true })
