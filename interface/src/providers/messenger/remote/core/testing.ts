import { createRemoteApi } from '@/providers/messenger/remote/api'
import { startTestServer } from '../../../../../../server/testing'

/** For tests: a server, and people on it with a messenger of their own. */
export async function startRemote() {
  const server = await startTestServer()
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
