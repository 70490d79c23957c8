/*
 * Looks something up on Enter and gives the caller its input with status marks, the rows found and
 * a way to repeat the lookup. Text goes from the field through `search`, which hands the trimmed
 * query to `find`; the turn number in `latest` decides whose rows are kept. The caller draws
 * `rows` itself.
 */
import { useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isComposing } from '@/lib/keys'
import { EmptyState } from '@/ui/kit/EmptyState'
import { SearchField } from '@/ui/kit/SearchField'
import { Loading } from '@/ui/kit/states'
import { useDeed } from './desk'

const SHORTEST = 2

/** A search that begins with Enter, and what it found last. */
export function useSearch<Row>(find: (query: string) => Promise<Row[]>, placeholder: string) {
  const { mod } = useI18n().text
  const [query, setQuery] = useState('')
  // Undefined until a search has succeeded, so the empty state can't show before anything was
  // looked for.
  const [rows, setRows] = useState<readonly Row[]>()
  const [searching, setSearching] = useState(0)
  const latest = useRef(0)
  const { deed } = useDeed()

  async function search(text: string) {
    const wanted = text.trim()
    if (wanted.length < SHORTEST) return
    // If search 1 answers after search 2 has begun, 1 !== 2 and its rows are dropped.
    const turn = ++latest.current
    setSearching(turn)
    await deed(async () => {
      const found = await find(wanted)
      if (turn === latest.current) setRows(found)
    })
    // Search 1 ending while this is 2 leaves it at 2, so the loading mark stays for the newer one.
    setSearching(now => (now === turn ? 0 : now))
  }

  const field = (
    <>
      <SearchField
        flat
        value={query}
        onChangeText={setQuery}
        placeholder={placeholder}
        focusSignal
        onKeyDown={event => {
          if (event.key === 'Enter' && !isComposing(event) && !event.repeat) void search(query)
        }}
      />
      {searching > 0 && <Loading />}
      {!searching && rows?.length === 0 && <EmptyState icon="search" title={mod.findEmpty} />}
    </>
  )
  /** Again with the words that stand in the field now, once something was done. */
  const again = () => {
    const then = query
    return () => search(then)
  }
  return { field, rows: rows ?? [], again }
}
