/*
 * Lists the secret chats as pressable rows and remembers how tall that list is. Rows takes the
 * entries from useSecret and hands each to a memoised SecretRow, which looks up the other person,
 * gets its line of text from useWords and opens the chat's route when pressed. The height goes
 * into storage after each render of Rows, so it follows the entries as they come and go.
 */
import { memo, useLayoutEffect, useRef } from 'react'
import { SECRET_ROOM_KEY } from '@/lib/accounts/areas'
import { storage } from '@/lib/storage/storage'
import { useAuth } from '@/providers/auth/auth'
import { router } from '@/router/router'
import { Avatar } from '@/ui/kit/Avatar'
import { badgeText } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import type { SecretEntry } from './engine/records'
import { usePeer } from './peer'
import { peerOf, secretUserId } from './peer-of'
import css from './Rows.module.css'
import { useSecret } from './state'
import { useSecretTexts } from './texts'

const AVATAR = 52

/** The secret chats, newest first. */
export function Rows() {
  const { entries } = useSecret()
  const texts = useSecretTexts()
  const rows = useRef<HTMLDivElement>(null)
  // There is no dependency list, so the height is stored again after every render of Rows, heading
  // included. A layout effect runs once the DOM is in place, so the ref is set by then.
  useLayoutEffect(() => {
    storage.set(SECRET_ROOM_KEY, String(rows.current!.offsetHeight))
  })
  return (
    <div ref={rows} className={css.rows} data-testid="secret-rows">
      <Txt variant="overline" tone="muted" className={css.heading} role="heading" aria-level={2}>
        {texts.section}
      </Txt>
      {entries.map(entry => (
        <SecretRow key={entry.id} entry={entry} />
      ))}
    </div>
  )
}

/**
 * An entry's `chat` is read only once requests and chats from elsewhere have returned. The count
 * of unread messages comes from the last return alone, so a request or a closed chat shows no
 * badge.
 */
function useWords(entry: SecretEntry): { words: string; unread?: number; dimmed?: boolean } {
  const texts = useSecretTexts()
  if (entry.kind === 'request') return { words: `${texts.accept} · ${texts.title}` }
  if (entry.kind === 'elsewhere') return { words: texts.elsewhere, dimmed: true }
  const { state, lastText, unread } = entry.chat
  if (state === 'closed') return { words: texts.closed, dimmed: true }
  if (state === 'requested') return { words: '…' }
  return { words: lastText || texts.phoneOnly, unread }
}

const SecretRow = memo(function SecretRow({ entry }: { entry: SecretEntry }) {
  const me = secretUserId(useAuth().profile)
  const { name, label, color, avatarUrl } = usePeer(peerOf(entry, me))
  const { words, unread = 0, dimmed } = useWords(entry)
  const open = () => router.push({ pathname: '/secret/[id]', params: { id: entry.id } })
  return (
    <Pressable
      className={`${css.row} ${dimmed ? css.dimmed : ''}`}
      data-testid={`secret-row-${entry.kind}`}
      onPress={open}
    >
      <Avatar size={AVATAR} label={label} color={color} url={avatarUrl} />
      <span className={css.texts}>
        <span className={css.name}>
          <Icon name="lock-closed" size={14} />
          <Txt variant="bodyStrong" numberOfLines={1}>
            {name}
          </Txt>
        </span>
        <Txt
          variant="callout"
          tone="muted"
          className={entry.kind === 'request' ? css.request : css.words}
          numberOfLines={1}
        >
          {words}
        </Txt>
      </span>
      {unread > 0 && <span className={css.unread}>{badgeText(unread)}</span>}
    </Pressable>
  )
})
