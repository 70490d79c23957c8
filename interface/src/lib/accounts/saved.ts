import { forgetAllUnsent } from '@/lib/drafts/unsent-texts'
import { inTurn } from '@/lib/in-turn'
import type { Profile } from '@/lib/messenger/records/person'
import { isPlain } from '@/lib/messenger/untrusted'
import { secure } from '@/lib/storage/secure'
import { dropParked } from './areas'
import { noteSavedAccounts, savedAccountIds } from './owner'

const KEY = 'velmo.accounts.v1'
export const MAX_ACCOUNTS = 3

export type AccountFace = Pick<Profile, 'id' | 'velmoId' | 'displayName' | 'avatarColor' | 'avatarUrl'>
export type SavedAccount = AccountFace & { accessToken: string; refreshToken: string; savedAt: string }

type Tokens = { access_token?: string; refresh_token?: string }

export const faceOf = ({ id, velmoId, displayName, avatarColor, avatarUrl }: AccountFace): AccountFace => ({
  id,
  velmoId,
  displayName,
  avatarColor,
  avatarUrl,
})

const isAccount = (value: unknown): value is SavedAccount =>
  isPlain(value) && Boolean(value.id) && Boolean(value.refreshToken)

/** Throws when the list is there but can't be read: then nothing may be written in its place. */
async function read(): Promise<SavedAccount[]> {
  const text = await secure.getSecret(KEY)
  try {
    const list: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(list) ? list.filter(isAccount) : []
  } catch {
    return []
  }
}

/** The accounts that this device can open without an access code, newest first. */
export async function listAccounts(): Promise<SavedAccount[]> {
  const list = await read()
  noteSavedAccounts(list.map(({ id }) => id))
  return list
}

export const findAccount = async (userId: string) => (await read()).find(({ id }) => id === userId) ?? null

/** Its parked chats and words have no owner any more. */
function dropLeftovers(userId: string) {
  dropParked(userId)
  forgetAllUnsent(userId)
}

/** `then` runs before another tab can change the list again. */
const change = (next: (list: SavedAccount[]) => SavedAccount[], then: () => unknown = () => {}) =>
  inTurn('velmo-accounts', async () => {
    const before = await read()
    const wanted = next(before)
    if (wanted === before) return before
    const list = wanted.slice(0, MAX_ACCOUNTS)
    if (!(await secure.setSecret(KEY, JSON.stringify(list)))) return before
    noteSavedAccounts(list.map(({ id }) => id))
    for (const { id } of before) if (!list.some(account => account.id === id)) dropLeftovers(id)
    then()
    return list
  })

/**
 * Keeps the account with the newest keys of its session. `stays` is asked when its turn has come: another tab may have
 * signed out meanwhile.
 */
export async function rememberAccount(
  profile: AccountFace,
  { access_token = '', refresh_token }: Tokens,
  stays: (list: SavedAccount[]) => boolean = () => true,
) {
  if (!refresh_token) return
  const account: SavedAccount = {
    ...faceOf(profile),
    accessToken: access_token,
    refreshToken: refresh_token,
    savedAt: new Date().toISOString(),
  }
  await change(list => (stays(list) ? [account, ...list.filter(({ id }) => id !== profile.id)] : list))
}

/** The answer is what remains. */
export const forgetAccount = (userId: string, then?: () => unknown) =>
  change(list => list.filter(({ id }) => id !== userId), then)

/** Even when the list can't be read. False: it may still lie in the protected store. */
export async function forgetAccounts(): Promise<boolean> {
  const gone = await inTurn('velmo-accounts', () => secure.remove(KEY))
  const ids = savedAccountIds()
  noteSavedAccounts([])
  ids.forEach(dropLeftovers)
  return gone
}

/** False: the account isn't saved here. */
export async function refreshAccountProfile(profile: AccountFace): Promise<boolean> {
  const list = await change(list =>
    list.some(({ id }) => id === profile.id)
      ? list.map(account => (account.id === profile.id ? { ...account, ...faceOf(profile) } : account))
      : list,
  )
  return list.some(({ id }) => id === profile.id)
}
