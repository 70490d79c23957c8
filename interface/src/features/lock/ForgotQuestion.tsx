/*
 * Asks whether to sign out of everything, and lifts the app lock once that is done. The parent
 * holds the state: the sheet shows only while it is 'asks', and confirming moves it to 'signs
 * out'. A failure sets it back to null and hands the parent a text to show.
 */
import { useI18n } from '@/i18n/i18n'
import { resetAppLock } from '@/lib/lock/lock'
import { until } from '@/lib/store'
import { logoutDevice } from '@/providers/auth/accounts'
import { cards } from '@/router/cards'
import { router } from '@/router/router'
import { ActionSheet } from '@/ui/kit/ActionSheet'

/** The lock goes only once there is nothing left to see behind it. */
async function leaveAccounts(): Promise<boolean> {
  // A rejection counts like a plain false, and either leaves the lock in place.
  if (!(await logoutDevice().catch(() => false))) return false
  router.reset('/')
  // Resetting the router may take a while to show, so this waits until the index card is the only
  // one left.
  await until(cards, ([card, ...others]) => card?.screen.route === 'index' && !others.length)
  resetAppLock()
  return true
}

type State = 'asks' | 'signs out' | null
type Props = { state: State; onState: (next: State) => void; onTrouble: (text: string) => void }

/** The way in for whoever forgot the code: signed out of everything. */
export function ForgotQuestion({ state, onState, onTrouble }: Props) {
  const { passcode, dbErrors } = useI18n().text
  const signOut = async () => {
    onState('signs out')
    if (await leaveAccounts()) return
    onState(null)
    onTrouble(dbErrors.unknown_failed)
  }
  return (
    <ActionSheet
      visible={state === 'asks'}
      lock="above"
      title={passcode.forgot}
      copy={passcode.forgotCopy}
      actions={[{ key: 'sign-out', label: passcode.forgotDo, danger: true, onPress: signOut }]}
      onClose={() => onState(null)}
    />
  )
}
