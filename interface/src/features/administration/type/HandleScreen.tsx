/*
 * Lets somebody with the 'info' right set the public address of a conversation. The gate comes
 * first, and only behind it does the form mount. What is typed is cleaned on each render, and that
 * cleaned form is what gets checked and sent. A closed channel is led to the screen for its type
 * instead.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { worksWithoutFinger } from '@/lib/last-press'
import { cleanHandle, isHandle } from '@/lib/links/handle'
import { isClosedChannel } from '@/lib/messenger/closed-channel'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { router, useParams, useStillHere } from '@/router/router'
import { AddressField } from '@/ui/conversation/AddressField'
import { useConversation } from '@/ui/conversation/useConversation'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { useAttempt } from '@/ui/kit/useAttempt'

/** The public address alone. */
export function HandleScreen() {
  const id = textOf(useParams().id)
  const { handle } = useI18n().text
  return (
    <ConversationGate id={id} need="info" title={handle.title}>
      <Address id={id} />
    </ConversationGate>
  )
}

function Address({ id }: { id: string }) {
  const api = useMessenger()
  const { handle: texts, privacy, common } = useI18n().text
  const { conversation } = useConversation(id)
  // Starts from the route's `current`, so the field is filled before the conversation has loaded.
  // Later changes of the parameter don't touch what is typed.
  const [typed, type] = useState(textOf(useParams().current))
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const handle = cleanHandle(typed)

  // A private channel has none: it becomes public first.
  const closed = conversation !== null && isClosedChannel(conversation)
  // Waits for the conversation, as `closed` is false while it is null. Replacing instead of
  // pushing keeps the way back from leading here and being redirected again.
  useEffect(() => {
    if (closed) router.replace({ pathname: '/channel-type/[id]', params: { id } })
  }, [closed, id])

  async function save() {
    // Submitting from the field doesn't pass through the button, so its `disabled` alone would not
    // stop an invalid address.
    if (!isHandle(handle)) return
    if (hasObjectionable(handle)) return notice(privacy.rudeName, privacy.rudeNameCopy)
    const send = () => api.setConversationHandle(id, handle)
    // After a failure the screen stays with what was typed. `stillHere` is asked after the wait,
    // since going back then could close a screen opened meanwhile.
    if ((await attempt(send, { title: texts.failed, mark: 'save' })) && stillHere()) goBack()
  }
  return (
    <Screen narrow title={texts.title}>
      <AddressField
        value={typed}
        onChange={type}
        onSubmit={() => void save()}
        placeholder="ourgroup"
        // Nobody comes into a private group by it.
        hint={conversation?.isPublic === false ? texts.onceOpen : texts.hint}
        autoFocus={worksWithoutFinger()}
      />
      <PrimaryButton
        label={common.save}
        disabled={!isHandle(handle)}
        loading={busy !== null}
        onPress={() => void save()}
      />
    </Screen>
  )
}
