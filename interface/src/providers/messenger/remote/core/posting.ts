import { albumLimit } from '@/lib/media-kinds/albums'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import type { Row } from './live'
import { createPhotoQueue, removeStored, type StoredPhoto } from './photo-queue'
import { lostOnTheWay, type Refusal } from './refusals'
import type { Remote } from './remote'
import { withFiles } from './with-files'

type Response<T> = { data: T; error: Refusal | null; status: number }

type Post = {
  text: string
  photos?: readonly PhotoToSend[]
  /** Where the photos are stored; ends with "/". */
  folder: string
  /** When it is to go out. */
  at?: string
  onUploaded?: (count: number) => void
  send: (body: string, items: StoredPhoto[]) => PromiseLike<Response<unknown>>
  /** What of mine waits there, each with `body`, `items` and `at`. */
  waiting: () => PromiseLike<Response<Row[] | null>>
}

/** Texts that may have arrived though their answer was lost, and nobody could be asked. */
const unsure = new Set<string>()
onAccountLeft(() => unsure.clear())

/** Leaves a text with photos on the backend, which shows it later. All of it is stored once, or nothing. */
export async function leavePost({ db }: Remote, { text, photos = [], at, ...post }: Post) {
  const body = text.trim()
  if (!body && !photos.length) throw new Error('empty_suggestion')
  if (photos.length > albumLimit(body !== '')) throw new Error('too_many_photos')

  async function find(items: readonly StoredPhoto[] = []) {
    const namesOf = (photos: readonly StoredPhoto[]) => photos.map(({ path }) => path).join()
    const { data, ...answer } = await post.waiting()
    const found = data?.some(
      row =>
        row.body === body &&
        namesOf(row.items) === namesOf(items) &&
        (at === undefined || Date.parse(row.at) === Date.parse(at)),
    )
    return { ...answer, data: found || null }
  }

  /** Whoever wrote it waits for the answer, so a line that stays away counts as a failure. */
  async function leaveText() {
    const key = JSON.stringify([post.folder, body, at])
    if (unsure.has(key) && (await find()).data) return void unsure.delete(key)
    const answer = await post.send(body, [])
    if (!answer.error) return
    if (lostOnTheWay(answer)) {
      if ((await find()).data) return
      unsure.add(key)
    }
    throw answer.error
  }

  if (!photos.length) return leaveText()
  const { items, placed } = await createPhotoQueue(db).upload(post.folder, photos, {}, post.onUploaded)
  await withFiles<unknown>({
    use: () => post.send(body, items),
    find: () => find(items),
    remove: () => removeStored(db, placed),
  })
}
