import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { backendClient } from '@/lib/backend/client'
import { untilLoaded } from '@/lib/late-code'
import { nameAccount } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { later } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import { ConversationsStore } from './chat-list/chat-list'
import { MessengerContext } from './context'
import { followCalls } from './follow-calls'
import { createLocalApi } from './local/api'
import { useNotificationRouting } from './notification-routing'
import { usePendingLink } from './pending-link'
import { NotesStore } from './person-notes'
import { registerForPush } from './push-registration'
import { createRemoteApi } from './remote/api'
import { withReviewSignals } from './review-signals'
import { tellPresence } from './tell-presence'

/** In whose name the demo stands ready while nobody is signed in. */
const guest: Profile = { id: 'guest', velmoId: 'guest', displayName: 'Velmo', avatarColor: '#1B6EF3' }

/** A build for a backend leaves the demo out. */
const createDemo = import.meta.env.VELMO_BACKEND_URL ? () => null : createLocalApi

/** The chat list is painted by then. */
const SEND_AFTER_MS = 200

/** What was written and not sent goes out, whatever is open. */
function sendWaiting(api: MessengerApi): () => void {
  let stops: (() => void)[] | null = []
  void untilLoaded(() => import('./chat/texts')).then(({ followTexts }) => {
    stops?.push(followTexts(api))
  })
  void untilLoaded(() => import('./chat/left-media')).then(({ followLeftMedia }) => {
    stops?.push(followLeftMedia(api))
  })
  return () => {
    for (const stop of stops ?? []) stop()
    stops = null
  }
}

/** Gives everything below it the one messenger object. Only what others see of me replaces it. */
export function MessengerProvider({ children }: { children: ReactNode }) {
  const { loading, profile } = useAuth()
  const [api, setApi] = useState<MessengerApi | null>(null)
  useNotificationRouting()
  usePendingLink()

  // Not while rendering: two objects would then run side by side, each with timers and a state of its own.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes of the profile leave it in place
  useLayoutEffect(() => {
    const online = profile && createRemoteApi(backendClient, profile)
    const remote = online && withReviewSignals(online)
    const local = remote ? null : createDemo(profile ?? guest)
    const built = remote ?? local ?? { ...notReady, placeholder: true }
    nameAccount(built, profile?.id ?? null)
    setApi(built)
    return local?.dispose
  }, [profile?.id, profile?.displayName, profile?.avatarColor, profile?.nameColor])

  useEffect(() => {
    if (api?.mode !== 'online') return
    let stop = later(SEND_AFTER_MS, () => {
      stop = sendWaiting(api)
    })
    return () => stop()
  }, [api])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each object belongs to one person
  useEffect(() => {
    if (!import.meta.env.VELMO_BACKEND_URL || !backendClient || !profile || api?.mode !== 'online') return
    const stops = [tellPresence(api), registerForPush(), followCalls({ db: backendClient, me: profile }, api)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [api])

  return (
    api && (
      <MessengerContext value={api}>
        <ConversationsStore api={api} booting={loading}>
          <NotesStore api={api}>{children}</NotesStore>
        </ConversationsStore>
      </MessengerContext>
    )
  )
}
