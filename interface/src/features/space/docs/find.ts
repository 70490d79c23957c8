import { useMemo } from 'react'
import { hasWords, searchForm } from '@/lib/text/search-form'
import type { SpaceDocMeta } from './store'

/** The pinned ones first, then the last changed. */
export const sortDocs = (docs: readonly SpaceDocMeta[]): SpaceDocMeta[] =>
  docs.toSorted((a, b) => Number(b.pinned) - Number(a.pinned) || b.updatedAt - a.updatedAt)

/** Those whose title or preview has the words. */
export function useDocSearch(docs: readonly SpaceDocMeta[], query: string): readonly SpaceDocMeta[] {
  const words = searchForm(query.trim())
  return useMemo(
    () => (words ? docs.filter(({ title, preview }) => hasWords(`${title} ${preview}`, words)) : docs),
    [docs, words],
  )
}
