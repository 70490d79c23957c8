import { ChannelPreview } from '@/features/feed/entry'
import { useSplitChats } from '@/lib/layout'
import { PENDING_CHANNEL_KEY, plainHandle } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'

/** A link to a channel. */
export default function ChannelLink() {
  const split = useSplitChats()
  const handle = textOf(useParams().handle)
  const open = (id: string) => {
    if (split) router.dismissTo({ pathname: '/(tabs)/chats', params: { open: id } })
    else router.replace({ pathname: '/chat/[id]', params: { id } })
  }
  return (
    useLinkAllowed(PENDING_CHANNEL_KEY, plainHandle(handle)) && (
      <ChannelPreview handle={handle.trim().replace(/^@/, '')} onSubscribed={open} />
    )
  )
}
