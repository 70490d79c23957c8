import type { BackendClient } from '@/lib/backend/client'
import { forgetStoredSession, readStoredSession } from '@/lib/backend/session'
import type { Profile } from '@/lib/messenger/records/person'
import { onNetworkBack } from '@/lib/net-wake'
import { storage } from '@/lib/storage/storage'
import type { Store } from '@/lib/store'
import { pause } from '@/lib/timers'
import type { AuthValue } from './auth'

const KEPT = 'velmo.profile'

/** Who is signed in is whoever the client's session belongs to. A kept profile opens the chats without the network. */
export function followSession(db: BackendClient, auth: Store<AuthValue>) {
  let person = readStoredSession()?.user?.id ?? null
  const kept = storage.getJson<Profile | null>(KEPT, null)
  auth.set({ loading: Boolean(person) && kept?.id !== person, profile: kept?.id === person ? kept : null })

  async function load() {
    const asked = person
    if (!asked) return
    const { data } = await db.from('profiles').select('*').eq('id', asked).single()
    if (!data || person !== asked) return
    const profile: Profile = {
      id: data.id,
      velmoId: data.velmo_id,
      displayName: data.display_name,
      avatarColor: data.avatar_color,
      avatarUrl: data.avatar_path
        ? db.storage.from('velmo-avatars').getPublicUrl(data.avatar_path).data.publicUrl
        : undefined,
      nameColor: data.name_color,
      showLastSeen: data.show_last_seen,
      sendReadReceipts: data.send_read_receipts,
    }
    storage.setJson(KEPT, profile)
    auth.set({ loading: false, profile })
  }

  db.auth.onAuthStateChange((event, session) => {
    if (event === 'SIGNED_OUT') {
      person = null
      storage.remove(KEPT)
      auth.set({ loading: false, profile: null })
    } else if (session && (event === 'INITIAL_SESSION' || session.user.id !== person)) {
      person = session.user.id
      void load()
    }
  })
  onNetworkBack(() => auth.get().loading && void load())
}

const LONGEST_GOODBYE_MS = 5000

export async function endSession(db: BackendClient) {
  const signOut = () => db.auth.signOut({ scope: 'local' })
  await Promise.race([signOut(), pause(LONGEST_GOODBYE_MS)])
  storage.remove(KEPT)
  if (!readStoredSession()) return
  // The client keeps what the server hasn't ended. Once it is gone, it tells the other tabs.
  forgetStoredSession()
  void signOut()
}
