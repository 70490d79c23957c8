import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ProfileChanges } from '@/lib/messenger/areas/account'
import type { Profile } from '@/lib/messenger/records/person'
import { patchProfile } from '@/providers/auth/accounts'
import { createServerChoice } from '@/ui/kit/server-choice'

/** Runs a change and shows what came of it, unless the account was left meanwhile. */
export async function takeOver(api: MessengerApi, change: () => Promise<Partial<Profile>>) {
  const stillMine = accountScope(api)
  const stored = await change()
  if (stillMine()) await patchProfile(stored)
}

/** The answer holds the whole profile, and the rest of it may be older than what is shown. */
export const updateProfile = (api: MessengerApi, changes: ProfileChanges) =>
  takeOver(api, async () => {
    const stored = await api.updateProfile(changes)
    const sent = Object.keys(changes) as (keyof ProfileChanges)[]
    return Object.fromEntries(sent.map(name => [name, stored[name]]))
  })

/** A choice that waits for no button. */
export const savedAtOnce = <Name extends 'nameColor' | 'decoration'>(name: Name) =>
  createServerChoice<NonNullable<ProfileChanges[Name]> | null>(
    async (api, value) => {
      await updateProfile(api, { [name]: value })
      return value
    },
    () => {},
  )

/** Answers the ID as it was stored. */
export async function changeId(api: MessengerApi, { id }: Profile, wanted: string): Promise<string> {
  try {
    return (await api.setVelmoId(wanted)) || wanted
  } catch (error) {
    // Where only the answer was lost, one signs in by the new ID already.
    const stored = await api.getPerson(id).catch(() => null)
    if (stored?.velmoId !== wanted) throw error
    return wanted
  }
}
