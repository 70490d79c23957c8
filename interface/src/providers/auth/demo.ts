import { wasLeft } from '@/lib/accounts/owner'
import type { Profile } from '@/lib/messenger/records/person'
import { secure } from '@/lib/storage/secure'
import { storage } from '@/lib/storage/storage'
import { claimCacheOwner, wipeAfterSignOut } from './cache-owner'
import { changeAuth } from './state'

// Without a backend a person lives on this device alone.

const KEY = 'kiv.demo.profile'

const demoPerson: Profile = {
  id: 'demo-user',
  velmoId: 'demo',
  displayName: 'Velmo',
  avatarColor: '#2E9C6B',
}

/** At the first start somebody is signed in already; whoever signed out stays out. */
export const startDemo = () =>
  changeAuth({ profile: storage.getJson<Profile | null>(KEY, null) ?? (wasLeft() ? null : demoPerson) })

export async function keepDemoPerson(profile: Profile) {
  changeAuth({ profile })
  await secure.set(KEY, JSON.stringify(profile))
}

export async function signInDemo(velmoId: string, displayName: string) {
  await claimCacheOwner(demoPerson.id)
  await keepDemoPerson({ ...demoPerson, velmoId, displayName })
}

export function forgetDemoPerson() {
  storage.remove(KEY)
  wipeAfterSignOut()
  changeAuth({ profile: null })
}
