import { ChannelLinkScreen } from '@/features/invites/entry'
import { PENDING_CHANNEL_KEY, plainHandle } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

const MESSAGE_ID = /^[\da-f-]{36}$/i

/** A link to a channel, or to one of its posts. */
export default function ChannelLink() {
  const params = useParams()
  const handle = plainHandle(textOf(params.handle))
  const [post] = textOf(params.post).match(MESSAGE_ID) ?? []
  return useLinkAllowed(PENDING_CHANNEL_KEY, handle) && <ChannelLinkScreen handle={handle} post={post} />
}
