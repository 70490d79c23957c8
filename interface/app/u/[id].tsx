/*
 * Opens a link to a person behind sign-in: the cleaned handle goes both to `BehindSignIn`, as the
 * pending link, and to the screen.
 */
import { BehindSignIn } from '@/features/account/entry'
import { PersonLinkScreen } from '@/features/invites/entry'
import { PENDING_INVITE_KEY, plainHandle } from '@/lib/links/pending'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

/** A link to a person. */
export default function PersonLink() {
  const handle = plainHandle(textOf(useParams().id))
  return (
    <BehindSignIn pending={PENDING_INVITE_KEY} link={handle}>
      <PersonLinkScreen handle={handle} />
    </BehindSignIn>
  )
}
