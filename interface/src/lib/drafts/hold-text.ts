import { commitDrafts, readDraft, writeDraft } from './texts'

/**
 * Keeps words on their way: should the page be left before they have arrived, they are in the composer the next time.
 * The answer lets go.
 */
export function holdText(key: string, words: string): () => void {
  const listening = new AbortController()
  const giveBack = () => {
    const typed = readDraft(key)
    writeDraft(key, typed.trim() ? `${words}\n${typed}` : words)
    commitDrafts()
  }
  window.addEventListener('pagehide', giveBack, { signal: listening.signal })
  return () => listening.abort()
}
