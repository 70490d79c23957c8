/*
 * Shows the import of a chat into a conversation, behind a gate that asks for membership. A flow
 * object made on mount holds the current step in a store; the screen draws that step and passes
 * the flow on to receive the person's actions.
 */
import { useEffect, useInsertionEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { mayImport } from '@/lib/messenger/rights'
import { useStore } from '@/lib/store'
import { useMessenger } from '@/providers/messenger/context'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { useConversation } from '@/ui/conversation/useConversation'
import { useOpenConversation } from '@/ui/conversation/useOpenConversation'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Screen } from '@/ui/kit/Screen'
import { createImport } from './import-flow'
import { StepView } from './steps'

export function ChatImportScreen() {
  const id = textOf(useParams().id)
  const { title } = useI18n().text.chatImport
  return (
    <ConversationGate id={id} need="member" title={title}>
      <Screen title={title}>
        <Import id={id} />
      </Screen>
    </ConversationGate>
  )
}

function Import({ id }: { id: string }) {
  const api = useMessenger()
  const { text } = useI18n()
  const { conversation } = useConversation(id)
  const titleOf = useChatTitle()
  const openConversation = useOpenConversation()
  // The initializer runs once per mount, so later renders neither replace the flow nor change the
  // id it was made with.
  const [flow] = useState(() => createImport(id, { api, text }))
  // Hands over the newest `api` and `text` after each render. Insertion effects run before
  // ordinary ones, so they are in place when `enter` is called below.
  useInsertionEffect(() => {
    flow.around = { api, text }
  })
  // Whatever `enter` returns serves as the effect's cleanup on leaving.
  useEffect(() => flow.enter(), [flow])
  const step = useStore(flow.step)
  // Rights are tested at the first step only, so losing them later doesn't take a running import
  // off the screen.
  if (conversation && step.at === 'pick' && !mayImport(conversation)) {
    const { about, dbErrors } = text
    return (
      <EmptyState icon="lock-closed-outline" title={about.deniedTitle} copy={dbErrors.import_admins_only} />
    )
  }
  return (
    <StepView
      step={step}
      title={conversation ? titleOf(conversation) : ''}
      on={flow}
      onOpenChat={() => openConversation(id)}
    />
  )
}
