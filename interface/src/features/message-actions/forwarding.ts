import { fill } from '@/i18n/fill'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import { savedChatTitle } from '@/lib/messenger/chat-title'
import { type Forwarding, forwardMany } from '@/lib/messenger/forward-many'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { createStore } from '@/lib/store'
import type { ChatBody } from '@/ui/chat/chat-body'
import { latestOf } from '@/ui/chat/message-now'
import type { Begun } from './ForwardPicker'

/** Messages for which chats are being chosen, and how far an earlier try came. */
type Forward = Pick<Forwarding, 'messages' | 'sourceOf' | 'fromChannel' | 'reached'> & {
  from: ChatBody
  begun?: Begun
  turn: number
}

/** The chats on the screen, the latest last: that one asks to whom something is to go. */
export const hosts = createStore<readonly ChatBody[]>([])

/** The first one is asked about; one that fails comes back, wherever the person is by then. */
export const forwards = createStore<readonly Forward[]>([])
onAccountLeft(() => forwards.set([]))

let turns = 0
const add = (forward: Omit<Forward, 'turn'>) =>
  forwards.set([...forwards.get(), { ...forward, turn: ++turns }])
export const dropForward = () => forwards.set(forwards.get().slice(1))

export const isForwardable = ({ viewOnce, poll }: MessageView) => !viewOnce && !poll

export function startForward(body: ChatBody, asked: readonly MessageView[]) {
  const messages = asked.filter(isForwardable)
  if (!messages.length) return
  const { conversation } = body.now()
  const fromChannel = conversation?.kind === 'channel'
  const channel = fromChannel ? conversation.title : undefined
  const sourceOf = ({ forwardedName, senderName }: MessageView) =>
    forwardedName ?? channel ?? senderName ?? null
  add({ messages, sourceOf, fromChannel, from: body, reached: new Map() })
}

export async function forwardTo(targets: readonly ConversationRow[], hideAuthor: boolean, comment: string) {
  const [forward] = forwards.get()
  if (!forward) return
  dropForward()
  const { from, reached } = forward
  const api = from.api()
  const stillMine = accountScope(api)
  from.set({ selection: null })
  // One that has gone would be refused again and again.
  const messages = forward.messages.flatMap(message => latestOf(from, message) ?? [])
  const { chat, common } = from.text()
  try {
    if (!messages.length) throw new Error('no_subject')
    await forwardMany(api, { ...forward, messages, targets, hideAuthor, comment })
  } catch (error) {
    if (!stillMine()) return
    const reason = errorText(error, common.retry)
    const isOld = error instanceof Error && error.message === 'forward_hide_unsupported'
    const rest = messages.length ? messages : forward.messages
    const lacking = targets.filter(({ id }) =>
      rest.some(message => !reached?.get(id)?.copies.has(message.id)),
    )
    const chosen = lacking.map(({ id }) => id)
    const problem = isOld ? chat.forwardHideUnsupported : reason
    if (!hosts.get().length) notice(chat.forwardFailed, problem)
    return add({ ...forward, messages: rest, begun: { chosen, hideAuthor, comment, problem } })
  }
  if (!stillMine()) return
  haptics.success()
  const [only] = targets
  const words = { saved: chat.saved, fallback: chat.fallbackTitle, gone: chat.peerGone }
  const where =
    targets.length === 1 && only
      ? savedChatTitle(only, words)
      : fill(chat.forwardDoneMany, { count: targets.length })
  notice(chat.forwardDone, where)
}
