import { currentText } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { askConfirm, notice } from '@/lib/dialogs'
import { listPasskeys } from '@/lib/passkeys/passkeys'
import { passkeyProblem } from '@/lib/passkeys/problems'
import { currentPasskeyReach, platformAuthenticatorReady } from '@/lib/passkeys/reach'
import { createRecentList } from '@/lib/storage/recent-list'
import { pause } from '@/lib/timers'
import { secondStepNeeded } from '@/providers/auth/second-step'
import { personHere } from '@/providers/auth/state'
import { router } from '@/router/router'
import { createOwnPasskey } from './create'

const OFFER_DELAY_MS = 1200
/** Whoever answers later may not be the one who typed the access code. */
const OFFER_WINDOW_MS = 120_000
const OFFERED_MAX = 20

/** Whom this device has offered a passkey, or needn't. */
const offered = createRecentList('velmo.passkeys.offered.v1', OFFERED_MAX)

async function create() {
  const { passkeys, common } = currentText()
  try {
    await createOwnPasskey()
    notice(passkeys.createdTitle, passkeys.created)
  } catch (error) {
    const problem = passkeyProblem(error, 'create')
    if (problem !== 'cancelled') notice(common.error, passkeys.errors[problem])
  }
}

/** After a sign-in by access code, once a person: it comes to whoever signed in, wherever they are by then, or to nobody. */
export async function offerPasskeyAfterPassword(signedInAt = Date.now()) {
  const person = personHere()
  const gone = () => personHere() !== person
  if (!backendClient || !person || currentPasskeyReach() !== 'here') return
  if (!(await platformAuthenticatorReady()) || offered.get().includes(person)) return
  const needless = (await secondStepNeeded()) || (await listPasskeys()).length > 0
  if (gone()) return
  if (needless) return offered.remember(person)
  await pause(OFFER_DELAY_MS)
  if (gone()) return
  offered.remember(person)

  const { passkeys } = currentText()
  const accept = () => {
    if (gone()) return
    if (Date.now() - signedInAt > OFFER_WINDOW_MS) router.push('/passkeys')
    else void create()
  }
  askConfirm(
    passkeys.offerTitle,
    passkeys.offerCopy,
    { label: passkeys.offerYes, onPress: accept },
    passkeys.offerLater,
  )
}
