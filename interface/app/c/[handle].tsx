import { PENDING_CHANNEL_KEY, plainHandle } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import LaterScreen from '@/ui/later/LaterScreen'

/** A link to a channel. */
export default function ChannelLink() {
  return useLinkAllowed(PENDING_CHANNEL_KEY, plainHandle(textOf(useParams().handle))) && <LaterScreen />
}
