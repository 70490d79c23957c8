/*
 * Puts a voice and a video call button in the head of a chat. The registration at the end decides
 * for which conversations they show, and the view takes the chat's id from the chat body's
 * context. A press hands that id and the kind of call to `startCall`.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { warmCallRoster } from '@/lib/calls/roster'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { isReadOnly } from '@/lib/messenger/rights'
import { useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import { chatPart } from '@/ui/chat/parts'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './chat-part.module.css'
import { startCall } from './starting'

function CallButtons() {
  const { text } = useI18n()
  const { id } = useBody()
  // Runs when the buttons appear and again when the chat's id changes, so before any press.
  useEffect(() => warmCallRoster(backendClient, id), [id])
  const button = (video: boolean) => (
    <Pressable
      className={`${measures.navIcon} ${css.button}`}
      accessibilityLabel={video ? text.calls.video : text.calls.audio}
      hitSlop={4}
      onPress={() => startCall(id, video)}
    >
      <Icon name={video ? 'videocam-outline' : 'call-outline'} size={22} />
    </Pressable>
  )
  return (
    <>
      {button(false)}
      {button(true)}
    </>
  )
}

export const part = chatPart({
  Head: {
    calls: {
      // The null check must stay first: the later checks read the conversation.
      when: ({ conversation }) =>
        conversation !== null &&
        conversation.kind !== 'channel' &&
        !conversation.peerIsBot &&
        !isReadOnly(conversation) &&
        !isSavedChat(conversation),
      View: CallButtons,
    },
  },
})
