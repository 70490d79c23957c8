// What lets a device into a call's room: given out by a function, read by the relay.
import type { Database, Person, Row } from '../database'
import { refuse } from '../refusal'
import { nowInSeconds, type Tokens } from '../tokens'
import type { Answer, Request } from '../web'

const lifeSeconds = 300

export type Pass = Person & {
  call: string
  /** Each device has its own, or a person's second one would throw the first out. */
  identity: string
  name: string
  /** What all others in the room learn of the device. */
  attributes: Record<string, string>
}

export const signPass = (tokens: Tokens, pass: Pass) =>
  tokens.sign({ role: 'call', pass, exp: nowInSeconds() + lifeSeconds })

export function readPass(tokens: Tokens, token: string): Pass | null {
  const claims = tokens.read(token)
  return claims?.role === 'call' ? (claims.pass as Pass) : null
}

/** The media library asks why it was turned away. */
export const checkPass =
  (tokens: Tokens) =>
  async (_: string, { query }: Request): Promise<Answer> => {
    const valid = readPass(tokens, query.get('access_token') ?? '')
    return { status: valid ? 200 : 401, text: valid ? 'success' : 'invalid token' }
  }

const isFingerprint = (value: unknown) => typeof value === 'string' && /^[0-9a-f]{16}$/.test(value)

export const callToken =
  (database: Database, tokens: Tokens, settings: { url: string }) =>
  async (_: string, request: Request): Promise<Answer> => {
    const { conversationId, callId = null, e2ee, deviceKey = null } = ((await request.json()) ?? {}) as Row
    const person = request.person()
    const [found] = await database.as(person, query =>
      query(
        `select app.call_to_join(c.id, $2) as call, c.kind, p.display_name as name,
          (select id from device_keys where id = $3 and user_id = p.id) as key
        from conversations c, profiles p where c.id = $1 and p.id = app.me()`,
        [conversationId, callId, deviceKey],
      ),
    )
    if (!found) throw refuse(403, 'no_access', 'no_access')
    if (!found.call) throw refuse(409, 'call_over', 'call_over')
    const seals = await database.own(query => query("select app.allowed('sealed_calls') = 1 as on"))
    const pass: Pass = {
      ...person,
      call: found.call,
      identity: `${person.id}:${tokens.mac(person.session).slice(0, 12)}`,
      name: found.name,
      attributes: { ...(isFingerprint(e2ee) && { e2ee }), ...(found.key && { dk: found.key }) },
    }
    return {
      status: 200,
      json: {
        token: signPass(tokens, pass),
        serverUrl: `${settings.url.replace(/^http/, 'ws')}/lk`,
        e2ee: seals[0]!.on,
        quality: found.kind === 'dm' ? 'hq' : 'standard',
        // The relay passes one size of each picture on.
        simulcast: false,
      },
    }
  }
