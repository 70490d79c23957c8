/*
 * Shows up to 30 posts of one conversation under a button that opens and closes the list. Nothing
 * is read until the button is pressed, and closing drops the posts, so opening again reads them
 * anew. A post without text or stickers is shown by the name of its medium, or by a dash if it has
 * none.
 */
import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { mediaName } from '@/ui/chat-list/preview'
import { Txt } from '@/ui/kit/Txt'
import { useDeed } from './desk'
import { handleOf, joined, Pill, Pills } from './parts'
import css from './parts.module.css'
import { Said } from './Said'
import { type Post, read } from './staff'

/** The latest posts of a chat, read without going in. */
export function Peek({ conversationId }: { conversationId: string }) {
  const { text } = useI18n()
  const { mod } = text
  const { listTime } = useFormat()
  // Undefined means closed or not read yet; an empty array means read, with nothing found. The
  // button and the empty text depend on that difference.
  const [posts, setPosts] = useState<readonly Post[]>()
  const { deed, busy } = useDeed()

  // State is set after the read succeeds, so a failed one leaves the list closed.
  const load = async () => setPosts(await read('mod_peek', { p_conversation: conversationId, p_limit: 30 }))
  return (
    <>
      <Pills>
        <Pill
          label={posts ? mod.peekHide : mod.peek}
          busy={busy !== null}
          aria-expanded={posts !== undefined}
          onPress={() => (posts ? setPosts(undefined) : void deed(load, 'peek'))}
        />
      </Pills>
      {posts?.length === 0 && <Txt tone="muted">{mod.peekEmpty}</Txt>}
      {posts && posts.length > 0 && (
        <ul className={css.posts}>
          {posts.map(
            ({ id, sender_name, sender_velmo_id, created_at, body, message_type: type, stickers }) => (
              <li key={id} className={css.names}>
                <Txt variant="caption" tone="muted">
                  {joined(sender_name, handleOf(sender_velmo_id), listTime(created_at))}
                </Txt>
                <Said
                  type={type}
                  body={body || (stickers ? '' : (mediaName(type ?? '', text) ?? '—'))}
                  stickers={stickers}
                  lines={10}
                />
              </li>
            ),
          )}
        </ul>
      )}
    </>
  )
}
