import { useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { provideForgetSecret } from '@/lib/secret/forget-secret'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { lazyView } from '@/ui/kit/lazy-view'
import { menuText } from './menu-text'
import { secretSupported, useSecret } from './state'

// Two people write to each other so that nobody else can read it. Such a chat lives on one device of each, in a vault
// of the page's own (`engine/vault`); `engine/engine` runs it in one tab, and `secret` is what the views ask.

const load = () => import('./secret')

provideForgetSecret(async (userId, signedIn) => {
  if (!secretSupported()) return
  const { forgetSecret } = await load()
  await forgetSecret(userId, signedIn).catch(() => {})
})

/** Runs the secret chats of whoever is signed in. */
export function SecretBoot() {
  const userId = useAuth().profile?.id ?? null
  useEffect(() => {
    if (secretSupported())
      void load().then(
        ({ startSecret }) => startSecret(userId),
        () => {},
      )
  }, [userId])
  return null
}

const Rows = lazyView(async () => (await import('./Rows')).Rows)

/** The section of the chat list. */
export const SecretRows = () => (useSecret().entries.length > 0 ? <Rows /> : null)

/** The route `secret/[id]`. */
export const SecretScreen = lazyView(async () => (await import('./screen/SecretScreen')).SecretScreen)

/** What starts a secret chat with somebody, and its name in a menu; null where there are none. */
export function useStartSecret() {
  const api = useMessenger()
  const { uiLanguage: language } = useStartI18n()
  if (!secretSupported()) return null
  return {
    label: menuText(language),
    start: (peer: string, hasDm: boolean) =>
      void import('./start-action').then(({ askToStart }) => askToStart({ api, language, peer, hasDm })),
  }
}
