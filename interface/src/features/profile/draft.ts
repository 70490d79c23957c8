import type { Profile } from '@/lib/messenger/records/person'
import { createStore, type Store } from '@/lib/store'
import { avatarColors } from '@/theme/tokens'

/** What is typed and chosen, and not yet saved. */
export type Draft = {
  name: string
  velmoId: string
  bio: string
  avatarColor: string
  links: readonly string[]
  /** A link that is still being typed. */
  link: string
  badLink: boolean
}

export type DraftStore = Store<Draft> & { edit(changes: Partial<Draft>): void }

export const MOST_LINKS = 5

export function createDraft({ displayName, velmoId, bio, avatarColor, links }: Profile): DraftStore {
  const store = createStore<Draft>({
    name: displayName,
    velmoId,
    bio: bio ?? '',
    avatarColor: avatarColor || avatarColors[0],
    links: links ?? [],
    link: '',
    badLink: false,
  })
  return { ...store, edit: changes => store.set({ ...store.get(), ...changes }) }
}

export const canHaveName = ({ name }: Draft) => name.trim().length >= 2

export const wantedId = ({ velmoId }: Draft) => velmoId.trim().replace(/^@/, '').toLowerCase()

export const hasNewId = (draft: Draft, { velmoId }: Profile) => wantedId(draft) !== velmoId.toLowerCase()

export const isChanged = (draft: Draft, profile: Profile) =>
  draft.name !== profile.displayName ||
  draft.bio !== (profile.bio ?? '') ||
  draft.avatarColor !== profile.avatarColor ||
  hasNewId(draft, profile) ||
  draft.links.join('\n') !== (profile.links ?? []).join('\n') ||
  draft.link.trim() !== ''

/** As it is kept: without scheme and blanks. Null: it is no link. */
export function cleanProfileLink(text: string): string | null {
  const link = text
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/\s/g, '')
  return link.length >= 4 && link.includes('.') ? link : null
}

/** Puts what stands in the field for a link to the others. */
export function withLink(draft: Draft): Draft {
  if (!draft.link.trim()) return draft
  const link = cleanProfileLink(draft.link)
  if (!link) return { ...draft, badLink: true }
  if (draft.links.includes(link)) return { ...draft, link: '', badLink: false }
  if (draft.links.length >= MOST_LINKS) return { ...draft, badLink: false }
  return { ...draft, links: [...draft.links, link], link: '', badLink: false }
}
