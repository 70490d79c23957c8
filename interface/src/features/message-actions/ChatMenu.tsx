/*
 * Puts the menu button in a chat's header and gathers what it offers. `chatFacts` describes the
 * conversation, the rows from `chatRowsOf` are laid over that, and `chatMenuItems` turns the sum
 * into entries. The same `items` function fills the menu and decides whether the button is drawn
 * at all.
 */
import { useEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { canDo } from '@/lib/messenger/not-ready'
import { may, mayCreateTopic } from '@/lib/messenger/rights'
import { useMessenger } from '@/providers/messenger/context'
import { usePersonNote } from '@/providers/messenger/person-notes'
import { autoDeleteLabel } from '@/ui/chat/auto-delete'
import { type ChatBody, type ChatNow, useBody } from '@/ui/chat/chat-body'
import { chatMenuItems } from '@/ui/chat/chat-menu-items'
import type { ChatMenuInput } from '@/ui/chat/menu-inputs'
import measures from '@/ui/chat/metrics.module.css'
import { chatRowsOf } from '@/ui/chat/parts'
import { useLeaveConversation } from '@/ui/chat-list/useLeaveConversation'
import { Icon } from '@/ui/kit/Icon'
import { usePopoverMenu } from '@/ui/kit/PopoverMenu'
import { Pressable } from '@/ui/kit/Pressable'
import css from './ChatMenu.module.css'

/** What the chat itself tells; features lay theirs over it. */
function chatFacts({ conversation, privacy }: ChatNow, body: ChatBody, hasNote: boolean): ChatMenuInput {
  const mayInfo = may(conversation, 'info')
  // The empty values for translation, topics and handlers are defaults that the rows may replace
  // in `items`.
  return {
    kind: conversation?.kind ?? null,
    saved: conversation !== null && isSavedChat(conversation),
    peerId: (conversation?.kind === 'dm' && conversation.peerId) || null,
    hasNote,
    canPost: conversation?.canPost,
    suggestionsOn: conversation?.suggestionsOn,
    myRole: conversation?.myRole,
    mayInfo,
    privacy,
    autoDeleteValue: autoDeleteLabel(privacy?.autoDeleteSeconds, body.text().vanish),
    translate: { can: false, on: false },
    canCreateTopic: mayCreateTopic(conversation),
    topicItems: [],
    on: {},
  }
}

/** The header's button with what can be done with the whole chat. */
export function ChatMenu() {
  const { text } = useI18n()
  const body = useBody()
  const api = useMessenger()
  const { unsubscribe, leaveGroup } = useLeaveConversation()
  const button = useRef<HTMLElement>(null)
  // The button is there only when it has something to offer.
  const { conversation } = body.use(({ conversation, privacy, shownTopic }) => ({
    conversation,
    privacy,
    shownTopic,
  }))
  const hasNote = usePersonNote(conversation?.peerId) !== undefined
  const menu = usePopoverMenu(text.chat.more, items)
  const { isOpen, close } = menu
  // Makes the open menu known to the body together with the way to close it. What `body.open`
  // returns is the effect's cleanup, so it runs when the menu closes or the button goes.
  useEffect(() => (isOpen ? body.open('headerMenu', close) : undefined), [body, isOpen, close])

  function leave() {
    // Read at the moment of the press, as the conversation may have changed since the last render.
    const { conversation } = body.now()
    if (!conversation) return
    // Only an embedded chat has a pane to close after leaving.
    const done = body.embedded ? body.pane().onClose : undefined
    if (conversation.kind === 'channel') unsubscribe(conversation, done)
    else leaveGroup(conversation, done)
  }
  function items() {
    const rows = chatRowsOf(body)
    const facts = chatFacts(body.now(), body, hasNote)
    const canLeave = canDo(api, facts.kind === 'channel' ? 'unsubscribeChannel' : 'leaveGroup')
    // The order matters: rows win over facts, and `on` comes last because `rows.on` would
    // otherwise replace the whole object and lose `leave`. Without the right to leave, the spread
    // of `false` adds nothing.
    return chatMenuItems({ ...facts, ...rows, on: { ...(canLeave && { leave }), ...rows.on } }, text)
  }
  function open() {
    body.close('stickers')
    menu.open(button.current)
  }

  // An open menu keeps its button even if its last item disappears; otherwise both would vanish
  // under the person's hand.
  if (!isOpen && !items().length) return null
  return (
    <>
      <Pressable
        ref={button}
        className={`${measures.navIcon} ${css.button}`}
        hitSlop={4}
        accessibilityLabel={text.chat.more}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onPress={open}
      >
        <Icon name="ellipsis-horizontal" size={22} />
      </Pressable>
      {menu.element}
    </>
  )
}
