// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import type { BackendClient } from '@/lib/backend/client'
import type { Profile } from '@/lib/messenger/records/person'
import { requestProfile, showEdited } from './shown-profile'
import { authState, changeAuth } from './state'

// Without a stored session of 'ann', requestProfile would return before it asks the backend.
vi.mock('@/lib/backend/session', async original => ({
  ...(await original<object>()),
  readStoredSession: () => ({ user: { id: 'ann' } }),
}))

it('shows all that is set, also when something was changed before it was there', async () => {
  const row = { id: 'ann', velmo_id: 'ann', display_name: 'Ann', bio: 'Hills', region: 'DE' }
  // Each request copies the row as it is at that moment, so the first answer still lacks
  // show_last_seen.
  const single = async () => ({ data: { ...row } })
  const db = { from: () => ({ select: () => ({ eq: () => ({ single }) }) }) } as unknown as BackendClient
  const face = { id: 'ann', velmoId: 'ann', displayName: 'Ann', avatarColor: '#000' } as Profile
  changeAuth({ profile: face })
  const loaded = requestProfile(db, 'ann')
  // The first request is already on its way. showEdited raises the count of edits, so loadProfile
  // drops that answer and reads again, which brings both the change and the bio.
  Object.assign(row, { show_last_seen: false })
  showEdited({ ...face, showLastSeen: false })
  await loaded
  expect(authState.get().profile).toMatchObject({ showLastSeen: false, bio: 'Hills' })
})
