import { afterAll, afterEach, beforeAll, vi } from 'vitest'
import { config } from '@/lib/config'
import { PageRequest } from '@/lib/net/testing'
import { createRemoteApi } from '@/providers/messenger/remote/api'
import { startTestServer, until } from '../../../../../../server/testing'
import { restoreFlags } from './flags'

/** For tests: a server, and people on it with a messenger of their own. */
export async function startRemote() {
  const server = await startTestServer()
  Object.assign(config, { filesUrl: server.url })
  vi.stubGlobal('XMLHttpRequest', PageRequest)
  return {
    ...server,
    async join(velmoId: string, displayName?: string) {
      const person = await server.join(velmoId, displayName)
      const { data } = await person.db.from('profiles').select('*').eq('id', person.id).single()
      const me = {
        id: person.id,
        velmoId,
        displayName: data.display_name,
        avatarColor: data.avatar_color,
      }
      return { ...person, me, api: createRemoteApi(person.db, me) }
    },
  }
}

export type RemoteServer = Awaited<ReturnType<typeof startRemote>>
export type RemotePerson = Awaited<ReturnType<RemoteServer['join']>>

/** What they watch is heard from now on. */
export const listening = (...people: RemotePerson[]) =>
  until(() =>
    people.every(({ db }) => {
      const channels = db.getChannels()
      // None yet: the area that opens them is still loading.
      return channels.length > 0 && channels.every(({ state }) => state === 'joined')
    }),
  )

/** Two people with a direct chat, for all tests of a file. */
export function twoPeople() {
  const here = {} as { server: RemoteServer; ann: RemotePerson; bob: RemotePerson; chat: string }
  beforeAll(async () => {
    const server = await startRemote()
    const [ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
    Object.assign(here, { server, ann, bob, chat: await ann.api.openDm(bob.id) })
  })
  afterEach(() => {
    here.server.heal()
    restoreFlags()
    vi.restoreAllMocks()
  })
  afterAll(() => here.server.close())
  return here
}
