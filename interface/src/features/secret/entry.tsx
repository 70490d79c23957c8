import { useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { provideForgetSecret } from '@/lib/secret/forget-secret'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { lazyView } from '@/ui/kit/lazy-view'
import { menuText } from './menu-text'
import { secretUserId } from './peer-of'
import { secretBuilt, secretSupported } from './supported'

// Two people write to each other so that nobody else can read it. Such a chat lives on one device of each, in a vault
// of the page's own (`engine/vault`); `engine/engine` runs it in one tab, and `secret` is what the views ask.

const load = () => import('./secret')

if (secretBuilt)
  provideForgetSecret(async (userId, signedIn) => {
    if (!secretSupported()) return
    const { forgetSecret } = await load()
    await forgetSecret(userId, signedIn).catch(() => {})
  })

function Boot() {
  const userId = secretUserId(useAuth().profile)
  useEffect(() => {
    if (!secretSupported()) return
    const start = async () => (await load()).startSecret(userId)
    start().catch(() => {})
  }, [userId])
  return null
}

/** Runs the secret chats of whoever is signed in. */
export const SecretBoot = secretBuilt ? Boot : () => null

/** The section of the chat list. */
export const SecretRows = secretBuilt ? lazyView(async () => (await import('./Rows')).Rows) : undefined

/** The route `secret/[id]`. */
export const SecretScreen = lazyView(async () => (await import('./screen/SecretScreen')).SecretScreen)

function useStart() {
  const api = useMessenger()
  const { uiLanguage: language } = useStartI18n()
  if (!secretSupported()) return null
  return {
    label: menuText(language),
    start: async (peer: string, hasDm: boolean) =>
      (await import('./start-action')).askToStart({ api, language, peer, hasDm }),
  }
}

/** What starts a secret chat with somebody, and its name in a menu; null where there are none. */
export const useStartSecret = secretBuilt ? useStart : () => null
