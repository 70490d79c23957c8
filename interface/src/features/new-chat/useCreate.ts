/*
 * Runs the creation for both forms: it refuses rude words, lets `createOnce` guard against making
 * a second one, and opens the result. One `once` lives as long as the form and reads the current
 * chats through a ref.
 */
import { useMemo, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import type { ConversationKind } from '@/lib/messenger/records/conversation'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { useOpenConversation } from '@/ui/conversation/useOpenConversation'
import { useAttempt } from '@/ui/kit/useAttempt'
import { createOnce } from './create-once'

type Wish = {
  kind: ConversationKind
  title: string
  /** What other people will read, and what none of them should. */
  words: readonly string[]
  create: () => Promise<string>
  failed: string
}

/** Makes a group or a channel and opens it in place of the form. */
export function useCreate() {
  const api = useMessenger()
  const { privacy } = useI18n().text
  const { items, loading, error } = useConversations()
  const known = useRef<typeof items | null>(null)
  // Null while the list is loading or failed, so that a partial list isn't taken for all chats. It
  // is set before `createOnce` runs, which reads it at once.
  known.current = loading || error !== null ? null : items
  // Must outlast renders: it remembers whether this form has tried already.
  const once = useMemo(() => createOnce(api, () => known.current), [api])
  const { attempt, busy } = useAttempt()
  const open = useOpenConversation()

  /** Answers its id. */
  async function make({ kind, title, words, create, failed }: Wish) {
    // Nothing is created and the caller gets undefined, as after a failure.
    if (words.some(hasObjectionable)) return void notice(privacy.rudeName, privacy.rudeNameCopy)
    let id: string | undefined
    const run = async () => {
      // Carried out through the outer variable, since `attempt` isn't used for its result here.
      id = await once({ kind, title }, create)
      open(id)
    }
    await attempt(run, { title: failed, mark: 'create' })
    return id
  }
  return { make, busy: busy !== null }
}
