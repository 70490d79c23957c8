import { BehindSignIn } from '@/features/account/entry'
import { JoinScreen } from '@/features/invites/entry'
import { TOKEN_RULE } from '@/lib/links/invite'
import { PENDING_JOIN_KEY } from '@/lib/links/pending'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

/** A link by which one joins a group or a channel. */
export default function JoinLink() {
  const token = textOf(useParams().token).trim()
  return (
    <BehindSignIn pending={PENDING_JOIN_KEY} link={TOKEN_RULE.test(token) ? token : null}>
      <JoinScreen token={token} />
    </BehindSignIn>
  )
}
