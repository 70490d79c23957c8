import { createPasskey, type PasskeyRow } from '@/lib/passkeys/passkeys'
import { endPasskeyDialog } from '@/lib/passkeys/system-dialog'
import { authState } from '@/providers/auth/state'

/** For whoever is here now: with them the system's dialog goes. */
export async function createOwnPasskey(): Promise<PasskeyRow> {
  const who = () => authState.get().profile?.id
  const person = who()
  const stop = authState.subscribe(() => {
    if (who() !== person) endPasskeyDialog()
  })
  try {
    return await createPasskey()
  } finally {
    stop()
  }
}
