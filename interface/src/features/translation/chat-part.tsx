/*
 * Brings translations into the chat: into its bubbles, its message menu and its chat menu. An
 * invisible component feeds the loaded messages to two sources, the texts that the server
 * translates by itself and those asked for from here. The bubbles read from both and don't ask for
 * anything themselves.
 */
import { useEffect, useLayoutEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { translationKey } from '@/lib/messenger/cache/translations'
import type { MessageView } from '@/lib/messenger/records/message'
import { useStore } from '@/lib/store'
import { isAutoTranslate, mtKey, mtVersion, useMtEntry } from '@/lib/translate/translations'
import { useMessenger } from '@/providers/messenger/context'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import {
  isCandidate,
  isTranslated,
  languagesOf,
  mayTranslateChat,
  offerOf,
  switchChat,
  translatingOf,
  turn,
} from './translating'

/** Keeps translations coming while the chat is open. */
function Follow() {
  const body = useBody()
  const api = useMessenger()
  const { content, target } = languagesOf(useI18n())
  const { stored, auto } = translatingOf(body)
  const translated = body.use(isTranslated)
  const isChannel = body.use(({ conversation }) => conversation?.kind === 'channel')
  const messages = body.use(({ session }) => session.messages)

  // Before the first picture, or what is stored would come in a second one.
  useLayoutEffect(() => stored.see(messages), [stored, messages])
  useLayoutEffect(
    () => (translated ? stored.follow({ api, language: content, isChannel }) : undefined),
    [stored, api, content, isChannel, translated],
  )

  // The version store is there to trigger the reading; the answer comes from isAutoTranslate.
  const isOn = useStore(mtVersion, () => isAutoTranslate(body.id))
  useEffect(() => {
    // Null also calls off a run or a retry that is still waiting.
    if (!isOn || !target) return auto.see(null)
    auto.see({ api, target, items: messages.filter(message => isCandidate(body, message)) })
  }, [body, auto, api, target, messages, isOn])
  // Kept apart from the effect above, so that it runs when the chat is left and not on each new
  // message. There it would cancel the retry after a busy answer.
  useEffect(() => () => auto.see(null), [auto])
  return null
}

function useTranslation(message: MessageView, body: ChatBody) {
  const { stored, originals } = translatingOf(body)
  const { content, target } = languagesOf(useI18n())
  // The key goes by language and message, so a translation into another language isn't found here.
  const text = useStore(stored.texts, all => all[translationKey(content, message)])
  const isOriginal = useStore(originals, ids => ids.has(message.id))
  const entry = useMtEntry(target && mtKey('message', target, message))
  // The server's own translation goes before one on demand, and each has its own record of whether
  // the original is shown.
  if (text !== undefined) return { translated: text, isOriginal }
  return entry?.phase === 'done' ? { translated: entry.text, isOriginal: !entry.shown } : null
}

export const part = chatPart({
  actions: body => ({ onToggleOriginal: id => turn(body, id) }),
  // The search shows what was written.
  allowed: { onToggleOriginal: (_, { layers }) => !layers.has('search') },
  useBubble({ message }, body) {
    // A hook, so it has to run before any early return.
    const translation = useTranslation(message, body)
    if (!translation) return {}
    const { translated, isOriginal } = translation
    // showOriginal is left out rather than set to false.
    return { translated, ...(isOriginal && { showOriginal: true }) }
  },
  messageRows: (message, body) => ({
    translation: offerOf(body, message),
    onTranslate: ({ id }) => turn(body, id),
  }),
  chatRows: body => ({
    translate: { can: mayTranslateChat(body), on: isAutoTranslate(body.id) },
    on: { translate: () => switchChat(body) },
  }),
  Over: Follow,
})
