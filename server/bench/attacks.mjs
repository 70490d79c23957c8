// What somebody could do to a server, each for a few seconds. `pressure.bench.ts` starts these in a process of their own,
// against its own server alone.
import { connect } from 'node:net'
import { AddTrackRequest, SignalRequest } from '@livekit/protocol'
import WebSocket from 'ws'

const { attack, url, token, given, ms = 5000 } = JSON.parse(process.argv[2])
const end = Date.now() + ms
const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }

const ask = async (path, options = {}) => {
  const answer = await fetch(url + path, { headers, ...options }).catch(() => null)
  await answer?.arrayBuffer().catch(() => {})
  return answer?.status
}
const post = (path, body, more = {}) =>
  ask(path, { method: 'POST', body: JSON.stringify(body), headers: { ...headers, ...more } })

/** So many at once, each again and again until the time is over. */
async function flood(lines, one) {
  let sent = 0
  const line = async (_, at) => {
    for (let n = at; Date.now() < end; n += lines, sent++) await one(n)
  }
  await Promise.all(Array.from({ length: lines }, line))
  return sent
}

const attacks = {
  requests: paths => {
    const all = { headers: { ...headers, prefer: 'count=exact' } }
    return flood(10, n => ask(`/sb/rest/v1/${paths[n % paths.length]}`, all))
  },

  brackets: () =>
    flood(5, n => {
      const depth = n % 2 ? 100_000 : 4000
      return ask(`/sb/rest/v1/messages?or=(${'or('.repeat(depth)}id.is.null${')'.repeat(depth + 1)}`)
    }),

  'sign-ins': async () => {
    const from = { 'x-forwarded-for': '203.0.113.1' }
    const attempt = (_, n) =>
      post('/sb/auth/v1/token?grant_type=password', { email: `made_up_${n}@x`, password: 'x' }, from)
    await Promise.all(Array.from({ length: 1200 }, attempt))
    return 1200
  },

  changes: messages =>
    flood(50, n => {
      const message_id = messages[n % messages.length]
      const thumb = { message_id, emoji: '👍' }
      if (n % 2) return post('/sb/rest/v1/rpc/edit_message', { p_message: message_id, p_body: `Edit ${n}` })
      if (n % 4) return post('/sb/rest/v1/message_reactions', thumb)
      return ask(`/sb/rest/v1/message_reactions?message_id=eq.${message_id}`, { method: 'DELETE' })
    }),

  /** No attack: each of these people asks once, in one moment. Answers how many ms that took. */
  crowd: async ({ tokens, path, body }) => {
    const start = performance.now()
    const one = each => post(path, body, { authorization: `Bearer ${each}` })
    const refused = (await Promise.all(tokens.map(one))).filter(status => status !== 200)
    if (refused.length) throw new Error(`Refused: ${refused}`)
    return performance.now() - start
  },

  bots: ({ tokens, chat_id }) =>
    flood(50, n => {
      const text = n % 5 ? 'Hello' : 'x'.repeat(4_000_000)
      return post(`/botapi/bot${tokens[n % tokens.length]}/sendMessage`, { chat_id, text })
    }),

  'half requests': async () => {
    const head = `POST /sb/rest/v1/rpc/touch_presence HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${token}\r\nContent-Length: 4000000\r\n\r\n`
    const { port, hostname } = new URL(url)
    const lines = Array.from({ length: 200 }, () => {
      const line = connect(Number(port), hostname).on('error', () => {})
      line.write(head + 'x'.repeat(3_000_000))
      return line
    })
    await new Promise(resolve => setTimeout(resolve, ms))
    for (const line of lines) line.destroy()
    return lines.length
  },

  'push tokens': () =>
    flood(10, n => post('/sb/rest/v1/push_tokens', { token: `${n} ${'x'.repeat(4000)}`, platform: 'web' })),

  tracks: async address => {
    const socket = new WebSocket(address)
    socket.on('error', () => {})
    await new Promise(resolve => socket.once('message', resolve))
    const say = cid => {
      const value = new AddTrackRequest({ cid, name: 'x'.repeat(950_000) })
      socket.send(new SignalRequest({ message: { case: 'addTrack', value } }).toBinary())
    }
    for (let n = 0; n < 600; n++) {
      say(`${n}`)
      while (socket.readyState === WebSocket.OPEN && socket.bufferedAmount > 10_000_000)
        await new Promise(resolve => setTimeout(resolve, 5))
    }
    await new Promise(resolve => setTimeout(resolve, ms / 2))
    socket.terminate()
    return 600
  },
}

process.send(await attacks[attack](given))
process.disconnect()
