/*
 * Carries out the transport's operations as plain JSON requests to a relay. Everything but the
 * watch timer goes through one helper, which names the caller in a header, picks GET or POST by
 * whether there is a body, and turns refusals into errors. New bodies are found by polling, and
 * they remain in the inbox until they are acknowledged.
 */
import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { request } from '@/lib/net/request'
import { every } from '@/lib/timers'
import type { SecretChatRow } from './records'
import { readRow, type SecretBody, type SecretTransport } from './transport'

const ASK_MS = 1500
const FILE_MS = 600_000

/** What a relay does for builds that know no backend. It decides itself whom it believes to be `me`. */
export function makeRelay(relay: string, me: string): SecretTransport {
  async function ask<T>(path: string, body?: unknown): Promise<T> {
    const answer = await request(`${relay}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json', 'x-secret-me': me },
      body: body ? JSON.stringify(body) : undefined,
      timeout: FILE_MS,
    })
    // An answer that isn't JSON becomes null, so a failed one still throws, for example "relay
    // 502".
    const json = await answer.json().catch(() => null)
    if (!answer.ok) throw new Error(json?.error ?? `relay ${answer.status}`)
    return json
  }
  const chats = async () => (await ask<SecretChatRow[]>('/chats')).map(readRow)

  return {
    me,
    chats,
    // Filters the full list on this side; with no ids it saves the request.
    chatsById: async ids => (ids.length ? (await chats()).filter(({ id }) => ids.includes(id)) : []),
    signedIn: async () => true,
    start: async (peer, key) => (await ask<{ id: string }>('/start', { peer, key })).id,
    accept: async (chat, key) => (await ask<{ ok: unknown }>('/accept', { chat, key })).ok === true,
    close: chat => ask('/close', { chat }),
    send: (chat, body, silent) => ask('/send', { chat, body, silent }),
    async inbox(held) {
      const bodies = await ask<SecretBody[]>('/inbox')
      // Bodies of chats that aren't held are only passed over, not acknowledged. The whole inbox
      // comes at once, so there is never more to fetch.
      return { bodies: bodies.filter(({ chat_id }) => held.includes(chat_id)), more: false }
    },
    ack: async ids => {
      if (ids.length) await ask('/ack', { ids })
    },
    upload: async (chat, data) =>
      (await ask<{ path: string }>('/upload', { chat, data: bytesToBase64(data) })).path,
    download: async path => base64ToBytes((await ask<{ data: string }>('/download', { path })).data),
    // A failed removal is swallowed, so callers can't tell it from a successful one.
    removeFile: path => ask<void>('/remove', { path }).catch(() => {}),
    watch: heard => every(ASK_MS, heard),
  }
}
