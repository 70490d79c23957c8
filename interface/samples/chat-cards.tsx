/*
 * Puts the pieces that surround the chat list on one page and reports the last thing pressed. The
 * cards sit under a MessengerContext whose server is a stub, so their requests are answered
 * locally. TabStrip is controlled from here through the tab state.
 */
import { useState } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import { MessengerContext } from '@/providers/messenger/context'
import { InviteFriendsCard } from '@/ui/chat-list/InviteFriendsCard'
import { InviterCard } from '@/ui/chat-list/InviterCard'
import { PushOffRow } from '@/ui/chat-list/PushOffRow'
import { TabStrip } from '@/ui/chat-list/TabStrip'
import css from './panel.module.css'

export const title = 'Around the list of chats'

/**
 * The double cast lets one method stand for the whole api: a component placed inside this context
 * that calls another method would fail on undefined. Just the exact handle "anna" resolves to
 * true.
 */
const server = {
  setInviter: async handle => handle === 'anna',
} as Partial<MessengerApi> as MessengerApi

/**
 * Names double as tab keys, so they must differ from one another, and "All" has to stay while it
 * is the initial tab. Counts come from (i * 37) % 120: 0, 37, 74, 111, 28, 65, 102, 19, which
 * covers zero and one to three digits.
 */
const names = ['All', 'Personal', 'Channels', 'Work', 'Family and friends', 'Chess', 'Neighbours', 'Travel']

export default function ChatCards() {
  const [tab, setTab] = useState('All')
  const [log, setLog] = useState('nothing yet')
  return (
    <MessengerContext value={server}>
      <div className={css.column}>
        <p>Last: {log}. Only “anna” counts as the one who invited.</p>
        <TabStrip
          tabs={names.map((name, i) => ({
            key: name,
            label: name,
            count: (i * 37) % 120,
            onHold: () => setLog(`held ${name}`),
          }))}
          chosen={tab}
          onChoose={setTab}
          add={{ label: 'New folder', onPress: () => setLog('a new folder') }}
        />
        <PushOffRow
          label="Notifications are off"
          action="Turn on"
          hideLabel="Hide"
          onTurnOn={() => setLog('turned on')}
          onHide={() => setLog('hidden')}
        />
        <InviterCard onClose={() => setLog('the question is closed')} />
        <InviteFriendsCard velmoId="anna" onHide={() => setLog('the card is hidden')} />
      </div>
    </MessengerContext>
  )
}
