import type { Profile } from '@/lib/messenger/records/person'
import { authState, changeAuth } from './state'

/** The account from which another one is being added. Its session goes on until the other one is there. */
let from: Profile | null = null

export const addingFrom = () => from

export function startAdding() {
  from = authState.get().profile
  changeAuth({ profile: null, addingFrom: from?.velmoId ?? null })
}

/** The answer is the account that was left for it. */
export function endAdding(): Profile | null {
  const left = from
  from = null
  changeAuth({ addingFrom: null })
  return left
}
