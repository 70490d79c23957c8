/*
 * Works out for whom messages can be deleted, asks accordingly, and deletes them. The rights of
 * the single messages are joined into what they all allow, which decides between a choice, a plain
 * confirmation and a mere notice. After the answer the messages are looked up again, the chat's
 * state lets go of them, and only then do the requests start.
 */
import { fill } from '@/i18n/fill'
import { inChunks } from '@/lib/chunks'
import { askConfirm, choose, type DialogChoice, notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { accountScope } from '@/lib/messenger/account-scope'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { isDraft } from '@/lib/messenger/ids'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import type { MessageView } from '@/lib/messenger/records/message'
import { may } from '@/lib/messenger/rights'
import { pinnedNow, reloadPinned } from '@/providers/messenger/pins'
import type { ChatBody } from '@/ui/chat/chat-body'
import { latestOf } from '@/ui/chat/message-now'
import { pinKey } from './pinning'

/** More the server doesn't hide at a time. */
const HIDES_AT_ONCE = 100

/** For whom a message can be deleted. `canHide`: the server can do it for one person alone. */
export function deleteRights(message: MessageView, chat: ConversationView | null, canHide: boolean) {
  const { id, imported, mine, system } = message
  const draft = isDraft(id)
  const saved = chat !== null && isSavedChat(chat)
  // An imported message goes by `byMe`, whatever `mine` says.
  const own = imported ? imported.byMe : mine
  // In a dm that isn't the saved chat, `canHide` alone makes another person's message deletable
  // for both sides. In other kinds of chat that takes the 'delete' right. A draft can only go for
  // all.
  return {
    forAll: draft || own || may(chat, 'delete') || (chat?.kind === 'dm' && !saved && canHide),
    forMe: !draft && !system && chat !== null && chat.kind !== 'channel' && !saved && canHide,
  }
}

/** What all of them allow. */
export function commonRights(body: ChatBody, messages: readonly MessageView[]) {
  const canHide = body.api().canHideMessages()
  const rights = messages.map(message => deleteRights(message, body.now().conversation, canHide))
  // `every` is true of an empty list, so without this no messages at all would allow everything.
  const some = rights.length > 0
  return {
    forAll: some && rights.every(({ forAll }) => forAll),
    forMe: some && rights.every(({ forMe }) => forMe),
  }
}

async function deleteNow(body: ChatBody, asked: readonly MessageView[], forAll: boolean) {
  // Some may have been sent or deleted since the question.
  const ids = asked.flatMap(message => latestOf(body, message)?.id ?? [])
  const stillMine = accountScope(body.api())
  const { session, editing, reply } = body.now()
  const goes = (message: MessageView | null) => message !== null && ids.includes(message.id)
  // Done before the requests, and not undone if one is refused.
  if (goes(editing)) body.set({ editing: null })
  if (goes(reply)) body.set({ reply: null, quote: null })
  body.set({ selection: null })
  // For 250 messages this makes 250 calls of `remove`, or three of `hide`. `allSettled` waits for
  // them all, so one refusal doesn't keep the rest from being followed up.
  const ended = await Promise.allSettled(
    forAll ? ids.map(id => session.remove(id)) : inChunks(ids, HIDES_AT_ONCE).map(some => session.hide(some)),
  )
  const key = pinKey(body, body.now().conversation)
  if (stillMine() && ids.includes(pinnedNow(key)?.id ?? '')) void reloadPinned(body.api(), key)
  // However many were refused, one notice tells of the first.
  const refused = ended.find(each => each.status === 'rejected')
  const { common, chat } = body.text()
  if (refused && stillMine()) notice(common.error, errorText(refused.reason, chat.deleteFailed))
}

/** Asks for whom the messages are to go, as far as there is a choice, and deletes them. */
export function askDelete(body: ChatBody, messages: readonly MessageView[]) {
  const { forAll, forMe } = commonRights(body, messages)
  const { chat, common } = body.text()
  const { conversation } = body.now()
  const many = messages.length > 1
  const title = many ? fill(chat.deleteQuestionMany, { count: messages.length }) : chat.deleteQuestion
  const choice = (label: string, all: boolean): DialogChoice => ({
    label,
    danger: true,
    onPress: () => void deleteNow(body, messages, all),
  })
  const isDirect = conversation?.kind === 'dm'
  if (forAll && forMe) {
    // 'Anna Smith' gives 'Anna'; a blank title falls back to the general label below.
    const name = isDirect ? conversation.title.trim().split(/\s+/)[0] : ''
    const both = name ? fill(chat.deleteForBoth, { name }) : chat.deleteForAll
    return choose(title, '', [choice(both, true), choice(chat.deleteForMe, false)], common.cancel)
  }
  if (forMe) {
    const copy = many ? chat.deleteForMeCopyMany : chat.deleteForMeCopy
    return askConfirm(title, copy, choice(chat.deleteForMe, false), common.cancel)
  }
  // Also reached with an empty list, which has neither right.
  if (!forAll) return notice(chat.deleteFailed)
  const unseen = (conversation && isSavedChat(conversation)) || messages.every(({ id }) => isDraft(id))
  const copy = isDirect ? chat.deleteCopy : chat.deleteCopyAll
  askConfirm(title, unseen ? '' : copy, choice(chat.deleteAction, true), common.cancel)
}
