const growsAlone = globalThis.CSS?.supports?.('field-sizing', 'content') ?? true

/** Gives a field the height of its text in a browser whose style sheets can't. */
export function fitHeight(field: HTMLTextAreaElement) {
  if (growsAlone) return
  field.style.height = 'auto'
  // A hidden field has none.
  if (field.scrollHeight) field.style.height = `${field.scrollHeight}px`
}

/** Also when another width breaks its lines anew. */
export function keepHeight(field: HTMLTextAreaElement): () => void {
  const refit = () => fitHeight(field)
  refit()
  window.addEventListener('resize', refit)
  return () => window.removeEventListener('resize', refit)
}
