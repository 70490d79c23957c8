import type { ReactNode } from 'react'
import type { PendingKey } from '@/lib/links/pending'
import { useAuth } from '@/providers/auth/auth'
import { useLinkAllowed } from '@/providers/auth/keep-link'
import { lazyScreen, lazySheet, lazyView } from '@/ui/kit/lazy-view'
import { Opening } from './Opening'
import type { PasswordPromptProps } from './PasswordPrompt'

// Making an account, signing in, the access code and the twelve words that replace a forgotten one. Each step is a form
// that password managers understand.

const loadWizard = () => import('./Wizard').then(({ Wizard }) => Wizard)
const Wizard = lazyScreen(loadWizard, Opening)

/** Whoever signs out without the network finds the wizard all the same. */
export const warmWizard = () => void loadWizard().catch(() => {})

/** The route `index`, for whoever isn't on the way to their chats. */
export function StartScreen() {
  const { loading, profile } = useAuth()
  if (profile) return null
  return loading ? <Opening /> : <Wizard />
}

type LinkProps = {
  pending: PendingKey
  /** Null: not worth keeping. */
  link: string | null
  children: ReactNode
}

/** The screen of a public link, once somebody is signed in. */
export function BehindSignIn({ pending, link, children }: LinkProps) {
  const { loading } = useAuth()
  return useLinkAllowed(pending, link) ? children : loading && <Opening />
}

/** The route `password`. */
export const PasswordScreen = lazyScreen(() =>
  import('./PasswordScreen').then(({ PasswordScreen }) => PasswordScreen),
)

/** The route `recovery`. */
export const RecoveryScreen = lazyScreen(() =>
  import('./RecoveryScreen').then(({ RecoveryScreen }) => RecoveryScreen),
)

/** The route `restore`. */
export const RestoreScreen = lazyScreen(() =>
  import('./RestoreScreen').then(({ RestoreScreen }) => RestoreScreen),
)

/** The route `passkeys`. */
export const PasskeysScreen = lazyScreen(() =>
  import('./passkeys/PasskeysScreen').then(({ PasskeysScreen }) => PasskeysScreen),
)

/** For whoever signs out other devices: the account's passkeys go with them. Both counts are those of `passkeyCount`. */
export const tellPasskeysRemoved = async (before: number | null, after: number | null) =>
  (await import('./passkeys/removed')).tellPasskeysRemoved(before, after)

export const PasswordPrompt = lazySheet<PasswordPromptProps>(() =>
  import('./PasswordPrompt').then(({ PasswordPrompt }) => PasswordPrompt),
)

/** For the settings. */
export const SavedAccounts = lazyView(() =>
  import('./SavedAccounts').then(({ SavedAccounts }) => SavedAccounts),
)
