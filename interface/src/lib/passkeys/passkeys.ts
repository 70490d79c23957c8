/*
 * Lists, makes, renames and deletes the passkeys of the signed-in account through the backend
 * client's `auth` calls. They all get it from `client`, which throws when no backend is set up,
 * and an error in an answer is thrown on unchanged. Rows from listing and creating both pass
 * through `toPasskeys`, so names are trimmed and missing ones are empty strings.
 */
import { type BackendClient, backendClient } from '@/lib/backend/client'
import { cutText } from '@/lib/text/cut'
import { genericPasskeyName, PASSKEY_NAME_MAX, passkeyDeviceLabel } from './names'
import { withPasskeyDialog } from './system-dialog'

// The passkeys of whoever is signed in. The accounts service's own errors come through: `passkeyProblem` reads them.

export type PasskeyRow = { id: string; name: string; createdAt: string; lastUsedAt: string | null }

type Stored = { id: string; friendly_name?: string | null; created_at: string; last_used_at?: string | null }

/** Newest first. */
export const toPasskeys = (rows: readonly Stored[]): PasskeyRow[] =>
  rows
    .map(row => ({
      id: row.id,
      name: row.friendly_name?.trim() ?? '',
      createdAt: row.created_at,
      lastUsedAt: row.last_used_at ?? null,
    }))
    .sort((a, b) => (a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0))

function client(): BackendClient {
  if (!backendClient) throw new Error('passkeys: сервер не настроен')
  return backendClient
}

export async function listPasskeys(): Promise<PasskeyRow[]> {
  const { data, error } = await client().auth.passkey.list()
  if (error) throw error
  return toPasskeys(data ?? [])
}

/** Null: nobody can tell. */
export const passkeyCount = (): Promise<number | null> =>
  listPasskeys().then(
    ({ length }) => length,
    () => null,
  )

async function setName(id: string, name: string) {
  const { error } = await client().auth.passkey.update({ passkeyId: id, friendlyName: name })
  if (error) throw error
}

/** Asks in the system's dialog, which browsers open only shortly after a press. */
export async function createPasskey(): Promise<PasskeyRow> {
  const { auth } = client()
  const { data, error } = await withPasskeyDialog(signal => auth.registerPasskey({ options: { signal } }))
  if (error) throw error
  if (!data) throw new Error('passkeys: пустой ответ')
  // One row in gives one row out, which the cast relies on.
  const [made] = toPasskeys([data]) as [PasskeyRow]
  const label = passkeyDeviceLabel(navigator.userAgent).slice(0, PASSKEY_NAME_MAX)
  // A name the service gave is kept unless it is empty or just "passkey"; without a label there is
  // nothing better to set.
  if (!genericPasskeyName(made.name) || !label) return made
  // The passkey exists by now, so a failed renaming doesn't fail the creation: the row comes back
  // with the name it had.
  return setName(made.id, label).then(
    () => ({ ...made, name: label }),
    () => made,
  )
}

/**
 * Trims before cutting, so that outer spaces don't use up the 120.
 */
export const renamePasskey = (id: string, name: string) =>
  setName(id, cutText(name.trim(), 0, PASSKEY_NAME_MAX))

export async function deletePasskey(id: string) {
  const { error } = await client().auth.passkey.delete({ passkeyId: id })
  if (error) throw error
}
