import { currentText } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { currentPasskeyReach } from '@/lib/passkeys/reach'
import { router } from '@/router/router'

/**
 * Says that the account has lost its passkeys, going by their number before and after; null is one that nobody knows.
 * False: there is nothing to say. `done` runs once the person has read it.
 */
export function tellPasskeysRemoved(before: number | null, after: number | null, done = () => {}): boolean {
  if (!before || after !== 0) return false
  const { passkeys } = currentText()
  if (currentPasskeyReach() !== 'here') {
    notice(passkeys.removedTitle, passkeys.removedElsewhere, done)
    return true
  }
  const create = () => {
    done()
    router.push('/passkeys')
  }
  askConfirm(
    passkeys.removedTitle,
    passkeys.removedCopy,
    { label: passkeys.removedCreate, onPress: create },
    passkeys.offerLater,
    done,
  )
  return true
}
