import { accountHere } from '@/lib/messenger/account-scope'
import { isPlain } from '@/lib/messenger/untrusted'
import { pageKeys, storage } from '@/lib/storage/storage'
import { storeSafely } from './last-writes'
import { unsentArea } from './unsent-texts'

/** What the person took back while the server may have had it, by the message's id or by a file that it holds. */
export type TakenBack = {
  draftId: string
  chatKey: string
  /** Milliseconds since 1970. */
  at: number
} & ({ messageId: string } | { file: string })

const areaHere = () => `${unsentArea(accountHere() ?? '')}back.`

export const keepTakenBack = (taken: TakenBack) =>
  storeSafely(areaHere() + taken.draftId, JSON.stringify(taken))

export const forgetTakenBack = (draftId: string) => storeSafely(areaHere() + draftId, null)

const isTakenBack = (value: unknown): value is TakenBack =>
  isPlain(value) &&
  [value.draftId, value.chatKey, value.messageId ?? value.file].every(each => typeof each === 'string') &&
  typeof value.at === 'number'

/** Also of earlier starts. */
export function readTakenBack(): TakenBack[] {
  const area = areaHere()
  return (pageKeys() ?? []).flatMap(key => {
    const taken = key.startsWith(area) && storage.getJson<unknown>(key, null)
    return isTakenBack(taken) ? taken : []
  })
}
