/*
 * Shows the join screen once for each prepared state of an invitation, all on one page. It takes
 * the messenger from the context and replaces only peekInvite, so tokens are looked up in a fixed
 * table while other calls keep what the messenger had. The last token has no entry in that table
 * and gets null, the answer for an invitation that cannot be found.
 */
import { useMemo } from 'react'
import { JoinScreen } from '@/features/invites/entry'
import type { InvitePreview } from '@/lib/messenger/areas/invites'
import { MessengerContext, useMessenger } from '@/providers/messenger/context'
import css from './invitations.module.css'

export const title = 'Before one joins'

const preview: InvitePreview = {
  conversationId: 'c-1',
  kind: 'channel',
  title: 'Quiet notes',
  description: 'What one hears in the mountains before six in the morning.',
  subscribers: 1204,
  adult: false,
  needsApproval: false,
  joined: false,
  requested: false,
}

/** By their tokens. */
const previews: Record<string, InvitePreview> = {
  open_channel_token_01: preview,
  group_with_approval_1: { ...preview, kind: 'group', needsApproval: true, adult: true },
  request_was_sent_0001: { ...preview, kind: 'group', needsApproval: true, requested: true },
  already_a_member_0001: { ...preview, description: '', joined: true },
}

export default function Invitations() {
  const api = useMessenger()
  // Rebuilt only when the messenger changes, so that a render does not hand the context a new
  // value. The spread copies own properties only; a method living on a prototype would be lost
  // here.
  const withPreviews = useMemo(
    () => ({ ...api, peekInvite: async (token: string) => previews[token] ?? null }),
    [api],
  )
  return (
    <MessengerContext value={withPreviews}>
      <div className={css.screens}>
        {[...Object.keys(previews), 'revoked_link_token_01'].map(token => (
          <div key={token} className={css.screen}>
            <JoinScreen token={token} />
          </div>
        ))}
      </div>
    </MessengerContext>
  )
}
