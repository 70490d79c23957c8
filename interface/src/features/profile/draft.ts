import { isPersonName } from '@/lib/accounts/person-name'
import type { ProfileChanges } from '@/lib/messenger/areas/account'
import type { Profile } from '@/lib/messenger/records/person'
import { sameData } from '@/lib/messenger/same-fields'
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

export type DraftStore = Store<Draft> & {
  edit(changes: Partial<Draft>): void
  /** The profile came late or was changed elsewhere: what nobody touched here shows it. */
  follow(profile: Profile): void
}

export const MOST_LINKS = 5
const LONGEST_LINK = 2000

const fieldsOf = ({ displayName, velmoId, bio, avatarColor, links }: Profile) => ({
  name: displayName,
  velmoId,
  bio: bio ?? '',
  avatarColor: avatarColor || avatarColors[0],
  links: links ?? [],
})

export function createDraft(profile: Profile): DraftStore {
  let known = fieldsOf(profile)
  const store = createStore<Draft>({ ...known, link: '', badLink: false })
  const edit = (changes: Partial<Draft>) => store.set({ ...store.get(), ...changes })
  return {
    ...store,
    edit,
    follow(now) {
      const draft = store.get()
      const before = known
      known = fieldsOf(now)
      const names = Object.keys(known) as (keyof typeof known)[]
      const news = names.filter(
        name => sameData(draft[name], before[name]) && !sameData(draft[name], known[name]),
      )
      if (news.length) edit(Object.fromEntries(news.map(name => [name, known[name]])))
    },
  }
}

export const canHaveName = ({ name }: Draft) => isPersonName(name)

export const wantedId = ({ velmoId }: Draft) => velmoId.trim().replace(/^@/, '').toLowerCase()

export const hasNewId = (draft: Draft, { velmoId }: Profile) => wantedId(draft) !== velmoId.toLowerCase()

/** Only these are sent: another device may have changed the rest. */
export const changesOf = ({ name, bio, avatarColor, links }: Draft, profile: Profile): ProfileChanges => ({
  ...(name !== profile.displayName && { displayName: name.trim() }),
  ...(bio !== (profile.bio ?? '') && { bio: bio.trim() }),
  ...(avatarColor !== profile.avatarColor && { avatarColor }),
  ...(!sameData(links, profile.links ?? []) && { links: [...links] }),
})

export const isChanged = (draft: Draft, profile: Profile) =>
  Object.keys(changesOf(draft, profile)).length > 0 || hasNewId(draft, profile) || draft.link.trim() !== ''

/** Other than `isChanged` it doesn't count what the profile lacks. */
export const isTouched = ({ link, badLink: _, ...fields }: Draft, profile: Profile) =>
  link.trim() !== '' || !sameData(fields, fieldsOf(profile))

export const isSameText = (a: Draft, b: Draft) =>
  a.name === b.name && a.velmoId === b.velmoId && a.bio === b.bio && a.link === b.link

/** As it is kept: without scheme and blanks. Null: it is no link. */
export function cleanProfileLink(text: string): string | null {
  const link = text
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/\s/g, '')
  return link.length >= 4 && link.length <= LONGEST_LINK && link.includes('.') ? link : null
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
