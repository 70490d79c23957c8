/*
 * Decides what the reader is offered for each message of a chat and what a press on that offer
 * does. Translations come from two places: texts the server made by itself, found through
 * storedOf, and translations made on demand through translateOrTurn. Both offerOf and turn ask
 * storedOf first, so the offer and the action agree. State is kept per chat in translatingOf,
 * where originals matters only to messages with a stored text.
 */
import { type I18nValue, shownTexts } from '@/i18n/start'
import { isPoll } from '@/lib/media-kinds/media-kinds'
import { translationKey } from '@/lib/messenger/cache/translations'
import { isDraft } from '@/lib/messenger/ids'
import { canDo } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import { createStore } from '@/lib/store'
import { showToast } from '@/lib/toast'
import { translateTarget } from '@/lib/translate/guess'
import { isAutoTranslate, mtAvailable, setAutoTranslate } from '@/lib/translate/translations'
import type { ChatBody, ChatNow } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { perChat } from '@/ui/chat/parts'
import { createAuto, type Offer, offerFor, translateOrTurn } from './asked'
import { createStored } from './stored'

/** Into what this person has texts translated: by the server itself, and when they ask for it. */
export const languagesOf = ({ language, uiLanguage }: Pick<I18nValue, 'language' | 'uiLanguage'>) => ({
  content: language,
  target: translateTarget(uiLanguage),
})
/**
 * Counts on the interface texts being loaded already: the store may be empty by its type, and the
 * assertion hides that.
 */
const languagesNow = () => languagesOf(shownTexts.get()!.start)

export const translatingOf = perChat(() => ({
  stored: createStored(),
  auto: createAuto('message'),
  /** Ids of messages whose own words the reader wanted back. */
  originals: createStore<ReadonlySet<string>>(new Set()),
}))

/** The server translates what is written here by itself. */
export const isTranslated = ({ conversation }: Pick<ChatNow, 'conversation'>) =>
  conversation?.kind === 'channel' || (conversation?.kind === 'group' && conversation.translate !== false)

/**
 * Looks under the content language, not under the target of translations on demand. Undefined
 * means that nothing is stored.
 */
const storedOf = (body: ChatBody, message: MessageView) =>
  translatingOf(body).stored.texts.get()[translationKey(languagesNow().content, message)]

/** What may be translated on demand. */
export const isCandidate = (body: ChatBody, message: MessageView) => {
  const { id, body: words, sticker, system, viewOnce } = message
  if (!words || sticker || system || isPoll(message) || viewOnce || isDraft(id)) return false
  // With a stored text there is nothing left to ask for, only two versions to turn between.
  return storedOf(body, message) === undefined
}

export function offerOf(body: ChatBody, message: MessageView): Offer {
  // Names the version that a press would bring, not the one now on screen.
  if (storedOf(body, message) !== undefined)
    return translatingOf(body).originals.get().has(message.id) ? 'translation' : 'original'
  if (!canDo(body.api(), 'translateMessages') || !isCandidate(body, message)) return null
  return offerFor('message', message, languagesNow().target)
}

/** Translates a message, or turns between the translation and its own words. */
export function turn(body: ChatBody, id: string) {
  const message = messageNow(body, id)
  if (!message) return
  const { originals } = translatingOf(body)
  const { target } = languagesNow()
  if (storedOf(body, message) === undefined) {
    if (target) void translateOrTurn(body.api(), 'message', message, target)
    return
  }
  const next = new Set(originals.get())
  // delete gives false for an id that wasn't in the set, so this flips it: {a} turned by a becomes
  // {}, and {} becomes {a}.
  if (!next.delete(id)) next.add(id)
  originals.set(next)
}

export const mayTranslateChat = (body: ChatBody) =>
  languagesNow().target !== null && mtAvailable() && canDo(body.api(), 'translateMessages')

export function switchChat(body: ChatBody) {
  const on = !isAutoTranslate(body.id)
  translatingOf(body).auto.startOver()
  setAutoTranslate(body.id, on)
  if (on) showToast({ text: body.text().chat.translateChatOn })
}
