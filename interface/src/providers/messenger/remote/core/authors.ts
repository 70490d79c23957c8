import type { Row } from './live'

const authors = new Map<string, Row>()

/** Keeps the profile of somebody who has written, so that their next message has a name at once. */
export const rememberAuthor = (profile: Row) => void authors.set(profile.id, profile)

export const knownAuthor = (userId: string): Row | undefined => authors.get(userId)

/** As they call themselves. */
export const knownAuthorName = (userId: string): string | undefined => authors.get(userId)?.display_name
