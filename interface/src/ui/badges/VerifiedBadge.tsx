import { useContext, useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { notice } from '@/lib/dialogs'
import type { MessengerApi } from '@/lib/messenger/api'
import { createStore, useStore } from '@/lib/store'
import { MessengerContext } from '@/providers/messenger/context'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './badges.module.css'

const verified = createStore<ReadonlySet<string>>(new Set())
let started = false

async function load(api: MessengerApi) {
  // Before sign-in the list is empty, and would stay so.
  if (started || api.placeholder) return
  started = true
  try {
    verified.set(new Set(await api.verifiedConversations()))
  } catch {
    started = false
  }
}

/** Whether a conversation is one of the official ones; all marks share one list for the page's life. */
export function useVerified(id: string): boolean {
  const api = useContext(MessengerContext)
  useEffect(() => {
    if (api) void load(api)
  }, [api])
  return useStore(verified, ids => ids.has(id))
}

type Props = {
  conversationId: string
  size?: number
  /** Tells on a press what the mark means. */
  explain?: boolean
}

/** The check mark beside the name of an official channel. */
export function VerifiedBadge({ conversationId, size = 16, explain = false }: Props) {
  const { label, title, copy } = useStartI18n().text.verified
  if (!useVerified(conversationId)) return null
  const mark = (
    <Icon
      className={css.verified}
      name="checkmark-circle"
      size={size}
      color="var(--accent)"
      accessibilityLabel={explain ? undefined : label}
    />
  )
  if (!explain) return mark
  return (
    <Pressable
      className={css.explained}
      accessibilityLabel={label}
      hitSlop={10}
      onPress={() => notice(title, copy)}
    >
      {mark}
    </Pressable>
  )
}
