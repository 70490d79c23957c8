import { existsSync } from 'node:fs'
import { root } from '../../scripts/ensure.mjs'
import type { Somebody, TestServer } from '../../server/testing'
import { type Look, newPerson, openApp } from './app'

/** What the page's storage holds while this person is signed in. */
export const sessionOf = ({ session }: Somebody) => ({ 'sb-localhost-auth-token': JSON.stringify(session) })

/** As the list of accounts on this device holds this person. */
export const savedOf = ({ id, velmoId, session }: Somebody) => ({
  id,
  velmoId,
  displayName: velmoId,
  avatarColor: '#2E9C6B',
  accessToken: session.access_token,
  refreshToken: session.refresh_token,
})

/** Opens the app on this server, signed in as this person, in a browser profile of its own. */
export async function openOnline(server: TestServer, person: Somebody, look: Look = {}) {
  if (!existsSync(`${root}build/online/index.html`))
    throw new Error('Build the interface for the server first: npx vite build --mode online')
  const storage = { ...sessionOf(person), ...look.storage }
  const context = look.context ?? (await newPerson({ ...look, storage }))
  return openApp({ ...look, context, url: server.url })
}
