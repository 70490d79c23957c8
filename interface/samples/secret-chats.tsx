/*
 * Lays out a secret chat's messages, its verification sheet, an incoming request and the notices
 * shown in place of a chat. The records are made by hand, and no engine runs behind them. The
 * messages exist both as a plain array, which is mapped to bubbles, and as a store, which each
 * bubble receives beside its own message.
 */
import { useState } from 'react'
import { SecretBubble } from '@/features/secret/conversation/SecretBubble'
import type { SecretMessage } from '@/features/secret/engine/records'
import { SecretNotice } from '@/features/secret/screen/SecretNotice'
import { SecretRequest } from '@/features/secret/screen/SecretRequest'
import { SecretVerify } from '@/features/secret/screen/SecretVerify'
import { secretTexts } from '@/features/secret/texts'
import { createStore } from '@/lib/store'
import { Pressable } from '@/ui/kit/Pressable'
import css from './panel.module.css'

export const title = 'A secret chat in each of its states'

/**
 * Fixed to English, whatever language the app is set to.
 */
const texts = secretTexts('en')
const KEYS = [`${'A'.repeat(43)}=`, `${'B'.repeat(43)}=`] as const

/**
 * `as const` keeps 'active' and the other values as literal types; as plain strings they would not
 * fit a union of states.
 */
const chat = {
  id: 'chat',
  peer: 'peer',
  initiator: true,
  sec: '',
  pub: KEYS[0],
  peerPub: KEYS[1],
  ratchet: null,
  state: 'active',
  createdAt: 0,
  unread: 0,
} as const

/**
 * A base that is spread into the file messages, each adding its own name, size in pixels or
 * failure. The size is 1.5 × 1024 × 1024 bytes, so it should read as 1.5 MB in binary units.
 */
const file = { path: '', key: '', nonce: '', size: 1_572_864, mime: 'application/pdf' }
/**
 * Starts from a sent text of one's own, and `part` is spread last, so each sample names only what
 * differs.
 */
const said = (id: string, part: Partial<SecretMessage>): SecretMessage => ({
  ...{ id, chat: 'chat', mine: true, kind: 'text', at: 0, status: 'sent', ...part },
})

/**
 * Ids must stay unique, since they are the React keys, and the second message's `reply` has to
 * match the id of the first.
 */
const messages: SecretMessage[] = [
  said('1', { text: 'Is it you?', mine: false }),
  said('2', { text: 'It is', reply: '1', status: 'read' }),
  said('3', { text: 'On its way', status: 'sending' }),
  said('4', { text: 'Lost on its way', status: 'failed' }),
  said('5', { kind: 'file', mine: false, file: { ...file, name: 'report.pdf' } }),
  said('6', { kind: 'voice', mine: false, file: { ...file, failed: true } }),
  said('7', { kind: 'photo', mine: false, file: { ...file, width: 4, height: 3, failed: true } }),
  said('8', { kind: 'photo', file: { ...file, width: 3, height: 4 } }),
  said('9', { kind: 'screenshot', mine: false }),
]

/**
 * The peer is the initiator and 'me' is the other side, so this is a request received. It has no
 * `peer_key` yet, as nobody has accepted.
 */
const row = {
  id: 'row',
  initiator: 'peer',
  peer: 'me',
  initiator_key: KEYS[0],
  peer_key: null,
  state: 'requested',
  created_at: '',
  closed_by: null,
} as const

const list = createStore(messages)
const nothing = () => {}

export default function SecretChats() {
  // The sheet has no `visible` property: it gets the chat while this is true and null otherwise.
  const [verifies, verify] = useState(false)
  return (
    <div className={css.column} style={{ '--secret': '#22a35a' } as never}>
      {messages.map(message => (
        <SecretBubble
          key={message.id}
          message={message}
          messages={list}
          onMenu={nothing}
          onOpenPhoto={nothing}
        />
      ))}
      <Pressable onPress={() => verify(true)}>{texts.verify}</Pressable>
      <SecretVerify chat={verifies ? chat : null} onClose={() => verify(false)} />
      <SecretRequest row={row} name="Ann Lee" onLeave={nothing} />
      <SecretNotice intro icon="hourglass" title={texts.title} copy={texts.waitingOld} />
      <SecretNotice icon="phone-portrait" title={texts.elsewhere} copy={texts.elsewhereCopy} />
      <SecretNotice icon="lock-closed" title={texts.title} copy={texts.notOpened} />
    </div>
  )
}
