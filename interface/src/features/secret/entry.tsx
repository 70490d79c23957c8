import { useEffect, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { SECRET_ROOM_KEY } from '@/lib/accounts/areas'
import { lateAct, untilLoaded } from '@/lib/late-code'
import { provideForgetSecret } from '@/lib/secret/forget-secret'
import { storage } from '@/lib/storage/storage'
import { later } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { useStillHere } from '@/router/router'
import { lazyScreen, lazyView } from '@/ui/kit/lazy-view'
import { menuText } from './menu-text'
import { secretUserId } from './peer-of'
import { secretState, useSecret } from './state'
import { secretBuilt, secretSupported } from './supported'

// Two people write to each other so that nobody else can read it. Such a chat lives on one device of each, in a vault
// of the page's own (`engine/vault`); `engine/engine` runs it in one tab, and `secret` is what the views ask. A body
// leaves only once it is on the disk with the ratchet that sealed it, and what arrives is stored before the server
// forgets it: so whatever changes a chat goes through `held.change`. Nothing of it may be kept, logged or shown
// anywhere else.

let loading: Promise<typeof import('./secret')> | undefined
/** Also for a sign-out without a network: what is to be wiped is wiped as soon as it can be. */
const load = () => (loading ??= untilLoaded(() => import('./secret')))
/** Or without a network a press would do nothing. */
const loadStart = () => import('./start-action')
const starting = lateAct(loadStart)

if (secretBuilt)
  provideForgetSecret(async (userId, signedIn) => {
    if (!secretSupported()) return
    const { forgetSecret } = await load()
    await forgetSecret(userId, signedIn).catch(() => {})
  })

/** The chat list is painted by then. */
const AFTER_LIST_MS = 200
/** For a start without the list. */
const AT_LATEST_MS = 3000
/** What hasn't come by then is gone, or waits for the network. */
const ROOM_MS = 5000

let begin = () => {}
/** The start has the network to itself. */
const mayBegin = new Promise<void>(done => {
  begin = done
})

function Boot() {
  const userId = secretUserId(useAuth().profile)
  useEffect(() => {
    if (!secretSupported()) return
    const stopWaiting = later(AT_LATEST_MS, begin)
    let left = false
    void mayBegin.then(load).then(({ startSecret }) => left || startSecret(userId))
    void mayBegin.then(loadStart).catch(() => {})
    return () => {
      stopWaiting()
      left = true
    }
  }, [userId])
  return null
}

/** How many live on this device alone. */
export const secretChatsHere = () =>
  secretState.get().entries.filter(entry => entry.kind === 'here' && entry.chat.state !== 'closed').length

/** Runs the secret chats of whoever is signed in. */
export const SecretBoot = secretBuilt ? Boot : () => null

const Rows = lazyView(async () => (await untilLoaded(() => import('./Rows'))).Rows)

/** They come after the other chats: until then their place is kept, or what one is about to press would move. */
function ShownRows() {
  const [room, setRoom] = useState(() => Number(storage.get(SECRET_ROOM_KEY)))
  const isEmpty = !useSecret().entries.length
  useEffect(() => later(AFTER_LIST_MS, begin), [])
  useEffect(() => later(ROOM_MS, () => setRoom(0)), [])
  useEffect(() => {
    if (isEmpty && !room) storage.remove(SECRET_ROOM_KEY)
  }, [isEmpty, room])
  if (isEmpty && !room) return null
  return <div style={{ minHeight: room }}>{!isEmpty && <Rows />}</div>
}

/** The section of the chat list. */
export const SecretRows = secretBuilt ? ShownRows : undefined

/** The route `secret/[id]`. */
export const SecretScreen = lazyScreen(async () => {
  begin()
  return (await import('./screen/SecretScreen')).SecretScreen
})

function useStart() {
  const api = useMessenger()
  const stillHere = useStillHere()
  const { uiLanguage: language } = useStartI18n()
  if (!secretSupported()) return null
  return {
    label: menuText(language),
    async start(peer: string, hasDm: boolean) {
      begin()
      await starting(({ askToStart }) => askToStart({ api, language, peer, hasDm, stillHere }))
    },
  }
}

/** What starts a secret chat with somebody, and its name in a menu; null where there are none. */
export const useStartSecret = secretBuilt ? useStart : () => null
