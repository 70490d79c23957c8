import { backendClient } from '@/lib/backend/client'
import { deletePasskey, listPasskeys, type PasskeyRow, renamePasskey } from '@/lib/passkeys/passkeys'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { createOwnPasskey } from './create'

type Rows = readonly PasskeyRow[]

const passkeys = createFollowed<Rows>({ ask: async () => (backendClient ? listPasskeys() : []) })

const without = (rows: Rows, id: string) => rows.filter(row => row.id !== id)

/** The person's passkeys, asked for at each return to the screen. */
export function usePasskeys() {
  const { value, error, reload, change } = useFollowed(passkeys)
  /** After a failure too: only the answer may have been lost, or the passkey was gone already. */
  const lookAgain = <T>(work: Promise<T>) =>
    work.catch(failure => {
      void reload()
      throw failure
    })
  return {
    rows: value,
    error,
    reload,
    create: () =>
      lookAgain(
        change({
          request: createOwnPasskey,
          accept: (now, made) => [made, ...without(now, made.id)],
        }),
      ),
    remove: (id: string) =>
      lookAgain(change({ request: () => deletePasskey(id), accept: now => without(now, id) })),
    rename: (id: string, name: string) =>
      lookAgain(
        change({
          request: () => renamePasskey(id, name),
          accept: now => now.map(row => (row.id === id ? { ...row, name } : row)),
        }),
      ),
  }
}
