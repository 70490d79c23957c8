import { useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { provideForgetSecret } from '@/lib/secret/forget-secret'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { lazyView } from '@/ui/kit/lazy-view'
import { menuText } from './menu-text'
import { secretSupported } from './supported'

// Two people write to each other so that nobody else can read it. Such a chat lives on one device of each, in a vault
// of the page's own (`engine/vault`); `engine/engine` runs it in one tab, and `secret` is what the views ask.

const load = () => import('./secret')

/** A build without a backend leaves all of it out. */
const exists = Boolean(import.meta.env.VELMO_BACKEND_URL)

if (exists)
  provideForgetSecret(async (userId, signedIn) => {
    if (!secretSupported()) return
    const { forgetSecret } = await load()
    await forgetSecret(userId, signedIn).catch(() => {})
  })

function Boot() {
  const userId = useAuth().profile?.id ?? null
  useEffect(() => {
    if (!secretSupported()) return
    const start = async () => (await load()).startSecret(userId)
    start().catch(() => {})
  }, [userId])
  return null
}

/** Runs the secret chats of whoever is signed in. */
export const SecretBoot = exists ? Boot : () => null

/** The section of the chat list. */
export const SecretRows = exists ? lazyView(async () => (await import('./Rows')).Rows) : undefined

/** The route `secret/[id]`. */
export const SecretScreen = lazyView(async () => (await import('./screen/SecretScreen')).SecretScreen)

function useStart() {
  const api = useMessenger()
  const { uiLanguage: language } = useStartI18n()
  if (!secretSupported()) return null
  return {
    label: menuText(language),
    start: (peer: string, hasDm: boolean) =>
      void import('./start-action').then(({ askToStart }) => askToStart({ api, language, peer, hasDm })),
  }
}

/** What starts a secret chat with somebody, and its name in a menu; null where there are none. */
export const useStartSecret = exists ? useStart : () => null
