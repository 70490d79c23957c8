import { useEffect, useLayoutEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { translationKey } from '@/lib/messenger/cache/translations'
import type { MessageView } from '@/lib/messenger/records/message'
import { useStore } from '@/lib/store'
import { translateTarget } from '@/lib/translate/guess'
import { isAutoTranslate, mtKey, mtVersion, useMtEntry } from '@/lib/translate/translations'
import { useMessenger } from '@/providers/messenger/context'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import type { ChatPart } from '@/ui/chat/parts'
import {
  isCandidate,
  isTranslated,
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
  const { language: content, uiLanguage } = useI18n()
  const { stored, auto, languages } = translatingOf(body)
  const target = translateTarget(uiLanguage)
  const translated = body.use(isTranslated)
  const isChannel = body.use(({ conversation }) => conversation?.kind === 'channel')
  const messages = body.use(({ session }) => session.messages)

  // Before the first picture, or what is stored would come in a second one.
  useLayoutEffect(() => languages.set({ content, target }), [languages, content, target])
  useLayoutEffect(() => stored.see(messages), [stored, messages])
  useLayoutEffect(
    () => (translated ? stored.follow({ api, language: content, isChannel }) : undefined),
    [stored, api, content, isChannel, translated],
  )

  const isOn = useStore(mtVersion, () => isAutoTranslate(body.id))
  useEffect(() => {
    const items = messages.filter(message => isCandidate(body, message))
    auto.see(isOn && target ? { api, target, items } : null)
  }, [body, auto, api, target, messages, isOn])
  useEffect(() => () => auto.see(null), [auto])
  return null
}

function useTranslation(message: MessageView, body: ChatBody) {
  const { stored, originals, languages } = translatingOf(body)
  const { content, target } = useStore(languages)
  const text = useStore(stored.texts, all => all[translationKey(content, message)])
  const isOriginal = useStore(originals, ids => ids.has(message.id))
  const entry = useMtEntry(target && mtKey('message', target, message))
  if (text !== undefined) return { translated: text, isOriginal }
  return entry?.phase === 'done' ? { translated: entry.text, isOriginal: !entry.shown } : null
}

export const part: ChatPart = {
  actions: body => ({ onToggleOriginal: id => turn(body, id) }),
  // The search shows what was written.
  allowed: { onToggleOriginal: (_, { layers }) => !layers.has('search') },
  useBubble({ message }, body) {
    const translation = useTranslation(message, body)
    if (!translation) return {}
    const { translated, isOriginal } = translation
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
}
