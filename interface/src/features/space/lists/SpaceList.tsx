/*
 * Lists the documents of a folder, of a kind, of both at once, or all of them, as the address of
 * the screen says. The parameters narrow the sorted list first, and the search then works within
 * it. The kind also decides the icons and which document the button begins.
 */
import { useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton } from '@/ui/kit/IconButton'
import { Screen } from '@/ui/kit/Screen'
import { SearchField } from '@/ui/kit/SearchField'
import { sortDocs, useDocSearch } from '../docs/find'
import { beginDoc, type DocKind, KINDS, OFFERED } from '../docs/kinds'
import { useSpaceSnapshot } from '../docs/store'
import { useSpaceOwner } from '../owner'
import { DocRows } from './DocRows'

/** So few are seen at a glance. */
const WITHOUT_SEARCH = 3

/** The documents of a folder or of a kind. */
export function SpaceList() {
  const { text } = useI18n()
  const { space } = text
  const params = useParams()
  // An empty parameter counts as no folder and doesn't filter.
  const folderId = textOf(params.folder) || undefined
  // The address may hold anything, so the kind is looked up among the known ones; an unknown word
  // gives undefined and filters nothing.
  const kind = (Object.keys(KINDS) as DocKind[]).find(each => each === params.kind)
  const owner = useSpaceOwner()
  const { docs, folders } = useSpaceSnapshot(owner)
  const listed = useMemo(
    () =>
      sortDocs(docs.filter(doc => (!folderId || doc.folderId === folderId) && (!kind || doc.kind === kind))),
    [docs, folderId, kind],
  )
  const [query, setQuery] = useState('')
  const found = useDocSearch(listed, query)
  const folder = folders.find(({ id }) => id === folderId)
  // Without a kind, the screen looks like that of notes and begins a note.
  const look = KINDS[kind ?? 'note']
  const begin = OFFERED.includes(kind ?? 'note')
    ? {
        label: look.begin(text),
        // Takes the id from the folder that was found, not from the address, so a new document
        // isn't put into a folder that no longer exists.
        onPress: () => beginDoc(owner, kind ?? 'note', text, { folderId: folder?.id }),
      }
    : undefined
  return (
    <Screen
      title={folder?.name ?? (kind ? look.all(text) : space.title)}
      right={
        begin && (
          <IconButton
            icon={look.addIcon}
            tone="ghost"
            accessibilityLabel={begin.label}
            onPress={begin.onPress}
          />
        )
      }
      top={
        (query || listed.length > WITHOUT_SEARCH) && (
          <SearchField value={query} onChangeText={setQuery} placeholder={space.search} />
        )
      }
    >
      {found.length > 0 ? (
        <DocRows owner={owner} docs={found} />
      ) : query.trim() ? (
        <EmptyState icon={look.listIcon} title={space.nothingFound} />
      ) : (
        <EmptyState icon={look.listIcon} title={space.emptyTitle} copy={space.emptyCopy} action={begin} />
      )}
    </Screen>
  )
}
