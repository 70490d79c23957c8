/*
 * Draws each status badge alone, then again in its compact form after a name and the verified
 * mark. The context supplies a tiny messenger, so the verified mark needs no server here.
 */
import type { MessengerApi } from '@/lib/messenger/api'
import { MessengerContext } from '@/providers/messenger/context'
import { BADGES } from '@/ui/badges/badge-of'
import { StatusBadge } from '@/ui/badges/StatusBadge'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Marks beside names'

/**
 * Only this one call exists and the cast hides that from the compiler: a component below that
 * calls another method would throw. 'news' has to match the conversationId given to VerifiedBadge.
 */
const server = { verifiedConversations: async () => ['news'] } as Partial<MessengerApi> as MessengerApi

export default function Badges() {
  return (
    <MessengerContext value={server}>
      <div className={css.column}>
        <div className={css.row}>
          {BADGES.map(({ code }) => (
            <StatusBadge key={code} code={code} />
          ))}
        </div>
        {BADGES.map(({ code }) => (
          <div key={code} className={css.row}>
            <Txt variant="bodyStrong">Velmo News</Txt>
            <VerifiedBadge conversationId="news" explain />
            <StatusBadge code={code} compact />
          </div>
        ))}
      </div>
    </MessengerContext>
  )
}
