import { notice } from '@/lib/dialogs'
import { errorText, isNetworkError } from '@/lib/errors/errors'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { request } from '@/lib/net/request'
import { serverNow, serverNowIso } from '@/lib/server-time'
import { createStore } from '@/lib/store'
import { pause } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { perChat } from '@/ui/chat/parts'
import { closedOnce, noteClosed } from './closed'

const AGAIN_AFTER_MS = 1000
/** The life of a link to such media. */
const LINK_MS = 60_000
/** Where the server's time isn't known, a link is asked for at least so long, and shows so long. */
const ASKS_AT_LEAST_MS = 10_000
const SHORTEST_MS = 3000
const WITHOUT_TIME_MS = 30_000
const LONGEST_MS = 300_000
const UNTIL_CLOSED_MS = 60_000

/** What can be seen once, on its way and then before the person's eyes. It needs its message no more. */
export type Look = {
  readonly messageId: string
  readonly kind: 'image' | 'video'
  /** Its bytes in memory; null while they load. */
  readonly address: string | null
  /** How long it may be seen, from the moment it shows. */
  readonly lastsMs: number
  /** When it has shown and will be gone, by the page's own clock. */
  readonly endsAt: number | null
  readonly leaving: AbortController
}

export const lookIn = perChat(() => createStore<Look | null>(null))

export const lastsUntilClosed = ({ lastsMs }: Look) => lastsMs > UNTIL_CLOSED_MS

async function insist<T>(ask: () => Promise<T>, mayGoOn: (error: unknown) => boolean): Promise<T> {
  for (;;) {
    try {
      return await ask()
    } catch (error) {
      if (!mayGoOn(error)) throw error
      await pause(AGAIN_AFTER_MS)
    }
  }
}

/** Past the browser's cache, for as long as the server gives it out. */
function loadOnce(body: ChatBody, look: Look, attachment: Attachment): Promise<Blob> {
  const { messageId, leaving, lastsMs } = look
  const api = body.api()
  const began = performance.now()
  const patience = () => (url ? LINK_MS : Math.min(LINK_MS, Math.max(ASKS_AT_LEAST_MS, lastsMs)))
  let url = ''
  const load = async () => {
    url = (await api.viewOnceMedia(messageId, attachment).catch(() => null))?.url || url
    if (!url) throw new Error('no_subject')
    const answer = await request(url, {
      cache: 'no-store',
      signal: leaving.signal,
      timeout: LINK_MS,
    })
    if (!answer.ok) throw new Error('no_subject')
    return answer.blob()
  }
  return insist(load, () => !leaving.signal.aborted && performance.now() - began < patience())
}

/** Opens it before its bytes are there, so that the chat is guarded by then. */
export async function lookOnce(body: ChatBody, id: string) {
  const looking = lookIn(body)
  const message = messageNow(body, id)
  const [attachment] = message ? attachmentsOf(message) : []
  if (!message || !attachment || looking.get()) return
  const leaving = new AbortController()
  const kind = attachment.kind === 'video' ? 'video' : 'image'
  const look: Look = { messageId: message.id, kind, address: null, lastsMs: 0, endsAt: null, leaving }
  looking.set(look)

  const stillMine = accountScope(body.api())
  const isOpen = () => !leaving.signal.aborted && stillMine()
  const { session } = body.now()
  try {
    const ask = () => body.api().openViewOnce(message.id)
    const until = await insist(ask, error => isOpen() && isNetworkError(error))
    const left = until ? Math.min(LONGEST_MS, Date.parse(until) - serverNow()) : WITHOUT_TIME_MS
    if (until && isOpen()) session.markExpiring(message.id, until)
    const timed = { ...look, lastsMs: Math.max(SHORTEST_MS, left) }
    const bytes = await loadOnce(body, timed, attachment)
    if (isOpen()) looking.set({ ...timed, address: URL.createObjectURL(bytes) })
  } catch (error) {
    if (isOpen()) failToShow(body, error)
  }
}

/** Its time begins. */
export function shows(body: ChatBody) {
  const looking = lookIn(body)
  const look = looking.get()
  if (look && look.endsAt === null) looking.set({ ...look, endsAt: performance.now() + look.lastsMs })
}

function end(body: ChatBody): Look | null {
  const looking = lookIn(body)
  const look = looking.get()
  looking.set(null)
  look?.leaving.abort()
  if (look?.address) URL.revokeObjectURL(look.address)
  return look
}

/** What was not seen can be opened again while there is time. */
export function failToShow(body: ChatBody, error?: unknown) {
  end(body)
  const { common } = body.text()
  notice(errorText(error, common.retry))
}

function vanish(body: ChatBody, messageId: string) {
  noteClosed(messageId)
  body.now().session.markExpiring(messageId, serverNowIso())
  void body.api().closeViewOnce(messageId)
}

export function lookAway(body: ChatBody) {
  const look = end(body)
  if (look?.endsAt && lastsUntilClosed(look)) vanish(body, look.messageId)
}

/** What was closed without a network comes back with the next answer: the server hasn't heard of it. */
export function closeAgain(body: ChatBody) {
  const sealed = body.now().session.messages.filter(({ viewOnce, mine }) => viewOnce && !mine)
  if (!sealed.length) return
  const closed = closedOnce()
  const isOver = ({ expiresAt }: MessageView) => Boolean(expiresAt) && Date.parse(expiresAt!) <= serverNow()
  for (const message of sealed) if (closed.includes(message.id) && !isOver(message)) vanish(body, message.id)
}
