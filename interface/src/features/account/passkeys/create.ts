import { createPasskey, type PasskeyRow } from '@/lib/passkeys/passkeys'
import { endPasskeyDialog } from '@/lib/passkeys/system-dialog'
import { authState, personHere } from '@/providers/auth/state'

/** For whoever is here now: with them the system's dialog goes, and the next person hears nothing of it. */
export function createOwnPasskey(): Promise<PasskeyRow> {
  const person = personHere()
  return new Promise((done, fail) => {
    const stop = authState.subscribe(() => {
      if (personHere() === person) return
      endPasskeyDialog()
      fail(new DOMException('The person has left', 'AbortError'))
    })
    createPasskey().then(done, fail).finally(stop)
  })
}
