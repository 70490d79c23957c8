import { JoinScreen } from '@/features/invites/entry'
import { TOKEN_RULE } from '@/lib/links/invite'
import { PENDING_JOIN_KEY } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

/** A link by which one joins a group or a channel. */
export default function JoinLink() {
  const token = textOf(useParams().token).trim()
  const allowed = useLinkAllowed(PENDING_JOIN_KEY, TOKEN_RULE.test(token) ? token : null)
  return allowed && <JoinScreen token={token} />
}
