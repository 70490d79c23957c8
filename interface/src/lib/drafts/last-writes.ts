/*
 * Gives all drafts one shared way to store, `storeSafely`, and `restored`, to await what a crash
 * had taken.
 */
import { cacheOwner } from '@/lib/accounts/owner'
import { openDatabase } from '@/lib/storage/database'
import { createLastWrites } from '@/lib/storage/last-writes'

export const {
  store: storeSafely,
  restored,
  forget: forgetLastWrites,
} = createLastWrites({
  run: openDatabase('velmo-last-drafts', 'writes', 'strict'),
  turnKey: 'velmo.drafts.stored',
  owner: () => cacheOwner() ?? '',
})
