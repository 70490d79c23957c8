import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { canDo } from '@/lib/messenger/not-ready'
import { useStore } from '@/lib/store'
import { isAutoTranslate, mtKey, mtVersion, toggleShown, useMtEntry } from '@/lib/translate/translations'
import { useMessenger } from '@/providers/messenger/context'
import { createAuto, offerFor, type Translatable, translateOrTurn } from './asked'
import { languagesOf } from './translating'

// Translations of chats, and of whatever else people write: for comments, on demand or as their chat is set. Two ways
// don't mix: the server translates channels and some groups by itself into the language of its content, and one
// message or a chat on demand into that of the interface. What language a text is in, page and server guess alike
// (`lib/translate/guess`).

/** Where comments stand: translates them as they come if their chat is translated, and says what a menu offers. */
export function useCommentTranslation(comments: readonly Translatable[] | null, conversationId?: string) {
  const api = useMessenger()
  const { target } = languagesOf(useI18n())
  const [auto] = useState(() => createAuto('comment'))
  const isOn = useStore(mtVersion, () => conversationId !== undefined && isAutoTranslate(conversationId))
  useEffect(() => {
    auto.see(isOn && target && comments ? { api, target, items: comments } : null)
  }, [auto, api, target, comments, isOn])
  useEffect(() => () => auto.see(null), [auto])
  return {
    offer: (comment: Translatable) =>
      canDo(api, 'translateMessages') ? offerFor('comment', comment, target) : null,
    turn: (comment: Translatable) => {
      if (target) void translateOrTurn(api, 'comment', comment, target)
    },
  }
}

/** A comment's translation, once there is one. */
export function useTranslatedComment(comment: Translatable) {
  const { target } = languagesOf(useI18n())
  const key = target && mtKey('comment', target, comment)
  const entry = useMtEntry(key)
  if (!key || entry?.phase !== 'done') return null
  return { text: entry.text, isOriginal: !entry.shown, turn: () => toggleShown(key) }
}
