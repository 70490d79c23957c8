import type { UiDictionary } from '@/i18n/dictionary'
import { fill } from '@/i18n/fill'
import { haptics } from '@/lib/haptics'
import { stripBidi } from '@/lib/text/safety'
import type { IconName } from '@/ui/kit/glyphs'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { openDoc } from '../open'
import { createDoc, type SpaceDocMeta } from './store'

export type DocKind = SpaceDocMeta['kind']

type Texts = (text: UiDictionary) => string

type Look = {
  icon: IconName
  tint: string
  untitled: Texts
  /** Where nothing is written in it. */
  empty?: Texts
  /** The list of all of them. */
  all: Texts
  begin: Texts
  beginIcon: IconName
  /** On the button of a list. */
  addIcon: IconName
  listIcon: IconName
}

export const KINDS: Record<DocKind, Look> = {
  note: {
    icon: 'document-text',
    tint: TILE_COLOR.yellow,
    untitled: ({ space }) => space.untitledNote,
    empty: ({ space }) => space.noText,
    all: ({ space }) => space.allNotes,
    begin: ({ space }) => space.newNote,
    beginIcon: 'create',
    addIcon: 'create-outline',
    listIcon: 'document-text-outline',
  },
  sheet: {
    icon: 'grid',
    tint: '#21A366',
    untitled: ({ space }) => space.untitledSheet,
    all: ({ space }) => space.allSheets,
    begin: ({ space }) => space.newSheet,
    beginIcon: 'grid',
    addIcon: 'add',
    listIcon: 'grid-outline',
  },
}

/** In the order of the lists. */
export const OFFERED: readonly DocKind[] = ['note', 'sheet']

export const titleOf = ({ title, kind }: Pick<SpaceDocMeta, 'title' | 'kind'>, text: UiDictionary) =>
  title || KINDS[kind].untitled(text)

type Place = { folderId?: string; chat?: string }

/** Is stored, and formulas name it: so no marks of direction. */
export const sheetPageName = ({ space }: UiDictionary, n: number) =>
  stripBidi(fill(space.sheetDefault, { n }))

/** Makes an empty document and opens it. */
export function beginDoc(owner: string, kind: DocKind, text: UiDictionary, place: Place = {}) {
  haptics.tap()
  const pages = [{ name: sheetPageName(text, 1), cells: {} }]
  openDoc({ id: createDoc(owner, kind, { folderId: place.folderId, pages }), kind }, place.chat)
}
