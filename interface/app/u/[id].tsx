import { PersonLinkScreen } from '@/features/invites/entry'
import { PENDING_INVITE_KEY, plainHandle } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

/** A link to a person. */
export default function PersonLink() {
  const handle = plainHandle(textOf(useParams().id))
  return useLinkAllowed(PENDING_INVITE_KEY, handle) && <PersonLinkScreen handle={handle} />
}
