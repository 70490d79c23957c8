import { config } from '@/lib/config'

/** Queries, fragments and invitations may hold tokens: none is stored or shown. */
export const cleanAddresses = (text: string) =>
  text.replace(/(https?:\/\/[^\s"')?#]*)[?#][^\s"')]*/gi, '$1?…').replace(/\/j\/[\w-]{20,40}/g, '/j/…')

/** What a thrown value says; a value that can't even be turned into text says nothing. */
export function messageOf(error: unknown): string {
  try {
    return (error instanceof Error && error.message) || String(error)
  } catch {
    return ''
  }
}

export const stackOf = (error: unknown) => (error instanceof Error && error.stack) || ''

/** Version and build time, so that a report tells which build it came from. */
export const buildLine = () => config.buildStamp
