import { Fragment, type ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import type { AdminRight, ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { useAdmitted } from './useAdmitted'

/** Whoever can read the conversation, whoever runs it, or those with this right. */
export type Need = 'member' | 'admin' | AdminRight

type Props = {
  id: string
  need: Need
  /** Of the screen that stands here while the content doesn't. */
  title: string
  children: ReactNode
}

function meets(conversation: ConversationView, need: Need): boolean {
  if (need === 'member') return true
  if (need === 'admin') return conversation.myRole === 'owner' || conversation.myRole === 'admin'
  return may(conversation, need)
}

/** Shows a screen of a conversation to those alone who may use it. */
export function ConversationGate({ id, need, title, children }: Props) {
  const { about } = useI18n().text
  const asked = useAdmitted(id, seen => meets(seen, need))
  const { conversation, missing, error, reload } = asked
  if (asked.admitted) return <Fragment key={asked.visitKey}>{children}</Fragment>
  return (
    <Screen title={title}>
      {conversation ? (
        <EmptyState icon="lock-closed-outline" title={about.deniedTitle} copy={about.deniedCopy} />
      ) : isNetworkError(error) ? (
        <Failed error={error} onRetry={reload} />
      ) : missing || error !== null ? (
        <EmptyState icon="chatbubbles-outline" title={about.missing} copy={about.missingCopy} />
      ) : (
        <Loading />
      )}
    </Screen>
  )
}
