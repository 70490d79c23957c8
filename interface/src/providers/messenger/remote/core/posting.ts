import { albumLimit } from '@/lib/media-kinds/albums'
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

/** Leaves a text with photos on the backend, which shows it later. All of it is stored once, or nothing. */
export async function leavePost({ db }: Remote, { text, photos = [], at, ...post }: Post) {
  const body = text.trim()
  if (!body && !photos.length) throw new Error('empty_suggestion')
  if (photos.length > albumLimit(body !== '')) throw new Error('too_many_photos')
  const { items, placed } = await createPhotoQueue(db).upload(post.folder, photos, post.onUploaded)

  const namesOf = (photos: readonly StoredPhoto[]) => photos.map(({ path }) => path).join()
  const isThis = (row: Row) =>
    row.body === body &&
    namesOf(row.items) === namesOf(items) &&
    (at === undefined || Date.parse(row.at) === Date.parse(at))
  // Only photos tell it from another one with the same words.
  let maybeStored = items.length > 0
  await withFiles<unknown>({
    async use() {
      const answer = await post.send(body, items)
      maybeStored ||= lostOnTheWay(answer)
      return answer
    },
    async find() {
      if (!maybeStored) return { data: null, error: null, status: 200 }
      const { data, ...answer } = await post.waiting()
      return { ...answer, data: data?.some(isThis) || null }
    },
    remove: () => (placed.length ? removeStored(db, placed) : Promise.resolve()),
  })
}
