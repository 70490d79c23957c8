/*
 * Opens a channel link behind sign-in: the cleaned handle goes both to `BehindSignIn`, as the
 * pending link, and to the screen.
 */
import { BehindSignIn } from '@/features/account/entry'
import { ChannelLinkScreen } from '@/features/invites/entry'
import { PENDING_CHANNEL_KEY, plainHandle } from '@/lib/links/pending'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

const MESSAGE_ID = /^[\da-f-]{36}$/i

/** A link to a channel, or to one of its posts. */
export default function ChannelLink() {
  const params = useParams()
  const handle = plainHandle(textOf(params.handle))
  // Only 36 hex digits or hyphens count; `abc` gives no match, so `post` is undefined.
  const [post] = textOf(params.post).match(MESSAGE_ID) ?? []
  return (
    <BehindSignIn pending={PENDING_CHANNEL_KEY} link={handle}>
      <ChannelLinkScreen handle={handle} post={post} />
    </BehindSignIn>
  )
}
