import { PENDING_INVITE_KEY, plainHandle } from '@/lib/links/pending'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import LaterScreen from '@/ui/later/LaterScreen'

/** A link to a person. */
export default function PersonLink() {
  return useLinkAllowed(PENDING_INVITE_KEY, plainHandle(textOf(useParams().id))) && <LaterScreen />
}
