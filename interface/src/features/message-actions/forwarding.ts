import type { UiDictionary } from '@/i18n/dictionary'
import { fill } from '@/i18n/fill'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { savedChatTitle } from '@/lib/messenger/chat-title'
import { type Forwarding, forwardMany } from '@/lib/messenger/forward-many'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { hasArrived, type SentTexts, sendToMany } from '@/lib/messenger/send-to-many'
import { createStore } from '@/lib/store'
import { typingRests } from '@/lib/typing'
import type { ChatBody } from '@/ui/chat/chat-body'
import { latestOf } from '@/ui/chat/message-now'
import { isForwardable } from './action-rows'
import type { Begun, ForwardSubject } from './ForwardPicker'

type Choice = { targets: readonly ConversationRow[]; hideAuthor: boolean; comment: string }

/** From where something is forwarded. */
export type Source = { api(): MessengerApi; text(): UiDictionary }

/** Something for which chats are being chosen. */
type Forward = {
  from: Source
  /** What the picker shows of it. */
  message: MessageView | null
  subject?: ForwardSubject
  /** Those of an open chat: it follows them. */
  messages?: readonly MessageView[]
  /** Called again after a failure, it sends what is missing. */
  send: (choice: Choice) => Promise<void>
  lacks: (chatId: string) => boolean
  begun?: Begun
  turn: number
}

/** The views that can ask to whom something is to go; the one that came to the front last stands last, and does. */
export const hosts = createStore<readonly object[]>([])

/** The first one is asked about; one that fails comes back, wherever the person is by then. */
export const forwards = createStore<readonly Forward[]>([])
onAccountLeft(() => forwards.set([]))

let turns = 0
const add = (forward: Omit<Forward, 'turn'>) =>
  forwards.set([...forwards.get(), { ...forward, turn: ++turns }])
export const dropForward = () => forwards.set(forwards.get().slice(1))
/** The view that asks goes: only what has failed is asked about elsewhere. */
export const dropUntried = () => forwards.set(forwards.get().filter(({ begun }) => begun))

/** Messages of an open chat. */
export function startForward(body: ChatBody, asked: readonly MessageView[]) {
  let messages = asked.filter(isForwardable)
  if (!messages.length) return
  const { conversation } = body.now()
  const fromChannel = conversation?.kind === 'channel'
  const channel = fromChannel ? conversation.title : undefined
  const sourceOf = ({ forwardedName, senderName }: MessageView) =>
    forwardedName ?? channel ?? senderName ?? null
  const reached: Forwarding['reached'] = new Map()
  add({
    from: body,
    message: { ...messages[0]!, forwardedName: sourceOf(messages[0]!) ?? undefined },
    messages,
    lacks: id => messages.some(message => !reached.get(id)?.copies.has(message.id)),
    async send(choice) {
      body.set({ selection: null })
      // One that has gone would be refused again and again.
      const left = messages.flatMap(message => latestOf(body, message) ?? [])
      if (!left.length) throw new Error('no_subject')
      messages = left
      await forwardMany(body.api(), { ...choice, messages, sourceOf, fromChannel, reached })
    },
  })
}

export type Post = {
  /** Null for whoever isn't in the channel: others then get a link. */
  message: MessageView | null
  link: string
  channel: string
  /** Its text, or what stands for it. */
  sample: string
}

/** A channel's post, from wherever it is seen. `done` learns how many copies lead back to it. */
export function startPostForward(
  from: Source,
  { message, link, channel, sample }: Post,
  done: (links: number) => void,
) {
  if (!message || !isForwardable(message)) return startLinkForward(from, link, { author: channel, sample })
  const reached: NonNullable<Forwarding['reached']> = new Map()
  const sourceOf = () => channel
  add({
    from,
    message: { ...message, forwardedName: channel },
    lacks: id => !reached.get(id)?.copies.size,
    async send(choice) {
      await forwardMany(from.api(), { ...choice, messages: [message], sourceOf, fromChannel: true, reached })
      if (!choice.hideAuthor) done([...reached.values()].filter(({ copies }) => copies.size).length)
    },
  })
}

function startLinkForward(from: Source, link: string, subject: Omit<ForwardSubject, 'linkOnly'>) {
  const sent: SentTexts = new Map()
  add({
    from,
    message: null,
    subject: { ...subject, linkOnly: true },
    lacks: id => !hasArrived(sent, id, link),
    send: ({ targets, comment }) => sendToMany(from.api(), comment ? [comment, link] : [link], targets, sent),
  })
}

export async function forwardTo(targets: readonly ConversationRow[], hideAuthor: boolean, comment: string) {
  const [forward] = forwards.get()
  if (!forward) return
  dropForward()
  const { from, send, lacks } = forward
  const stillMine = accountScope(from.api())
  const { chat, common } = from.text()
  try {
    await send({ targets, hideAuthor, comment })
  } catch (error) {
    await typingRests()
    if (!stillMine()) return
    const reason = errorText(error, common.retry)
    const isOld = error instanceof Error && error.message === 'forward_hide_unsupported'
    const chosen = targets.flatMap(({ id }) => (lacks(id) ? id : []))
    const problem = isOld ? chat.forwardHideUnsupported : reason
    if (!hosts.get().length) notice(chat.forwardFailed, problem)
    return add({ ...forward, begun: { chosen, hideAuthor, comment, problem } })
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
