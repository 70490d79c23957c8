import { ChannelPreview } from '@/features/feed/entry'
import { useSplitChats } from '@/lib/layout'
import { PENDING_CHANNEL_KEY, plainHandle } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'

const MESSAGE_ID = /^[\da-f-]{36}$/i

/** A link to a channel, or to one of its posts. */
export default function ChannelLink() {
  const split = useSplitChats()
  const params = useParams()
  const handle = plainHandle(textOf(params.handle))
  const [focus] = textOf(params.post).match(MESSAGE_ID) ?? []
  const open = (id: string) => {
    if (split) router.dismissTo({ pathname: '/(tabs)/chats', params: { open: id, openFocus: focus } })
    else router.replace({ pathname: '/chat/[id]', params: { id, focus } })
  }
  return useLinkAllowed(PENDING_CHANNEL_KEY, handle) && <ChannelPreview handle={handle} onSubscribed={open} />
}
