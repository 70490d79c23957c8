import type { BackendClient } from '@/lib/backend/client'
import { base64ToBytes } from '@/lib/crypto/bytes'
import { areaEpoch } from '@/lib/messenger/account-scope'
import type { Attachment } from '@/lib/messenger/records/message'
import type { PhotoToSend, UploadHooks } from '@/lib/messenger/records/outgoing'
import { request } from '@/lib/net/request'
import { holdPage } from '@/lib/page-guard'
import { randomLetters } from '@/lib/random-letters'
import { serverNow } from '@/lib/server-time'
import { ATTACHMENTS, previewOf, storedLinks } from '@/providers/messenger/remote/message/attachments'

/** A photo as the backend's lists name it. */
export type StoredPhoto = {
  path: string
  mime: string
  size: number
  width: number | null
  height: number | null
}

const AT_ONCE = 3
const A_YEAR = '31536000'

/** The leading time tells others what has just been uploaded. */
export const newPath = (folder: string, extension: string) =>
  `${folder}${serverNow()}-${randomLetters()}.${extension}`

const extensionOf = (mime: string) => ({ 'image/png': 'png', 'image/webp': 'webp' })[mime] ?? 'jpg'

export async function photoFile({ uri, base64, mime }: PhotoToSend): Promise<Blob> {
  const bytes = base64 ? base64ToBytes(base64) : await (await request(uri)).arrayBuffer()
  return new Blob([bytes], { type: mime })
}

type StoreOptions = { bucket?: string; upsert?: boolean }

export async function storeFile(
  db: BackendClient,
  path: string,
  file: Blob,
  { bucket = ATTACHMENTS, upsert = false }: StoreOptions = {},
) {
  const options = { contentType: file.type, cacheControl: A_YEAR, upsert }
  const letPageGo = holdPage()
  const { error } = await db.storage.from(bucket).upload(path, file, options).finally(letPageGo)
  if (error) throw error
}

export const removeStored = (db: BackendClient, paths: string[], bucket = ATTACHMENTS) =>
  db.storage.from(bucket).remove(paths)

/** Photos that are stored before what will show them is made. */
export function createPhotoQueue(db: BackendClient) {
  /** `placed` grows before each file goes out: it may have arrived though its upload failed. */
  async function store(folder: string, photo: PhotoToSend, placed: string[]): Promise<StoredPhoto> {
    const { mime, width = null, height = null, preview } = photo
    const file = await photoFile(photo)
    const path = newPath(folder, extensionOf(mime))
    placed.push(path)
    const sent = [storeFile(db, path, file)]
    if (preview?.base64) {
      placed.push(previewOf(path))
      const small = new Blob([base64ToBytes(preview.base64)], { type: 'image/jpeg' })
      // A photo can do without.
      sent.push(storeFile(db, previewOf(path), small, { upsert: true }).catch(() => {}))
    }
    // Both have ended before anybody removes them.
    for (const result of await Promise.allSettled(sent)) if (result.status === 'rejected') throw result.reason
    return { path, mime, size: file.size, width, height }
  }

  return {
    /** Stores all of them or none. `folder` ends with "/"; `onStored` gets the number that has arrived so far. */
    async upload(
      folder: string,
      photos: readonly PhotoToSend[],
      { signal }: UploadHooks = {},
      onStored?: (count: number) => void,
    ) {
      const items: StoredPhoto[] = []
      const placed: string[] = []
      const failures: unknown[] = []
      const epoch = areaEpoch()
      let next = 0
      let stored = 0
      async function work() {
        while (!failures.length && next < photos.length) {
          const place = next++
          try {
            items[place] = await store(folder, photos[place]!, placed)
            signal?.throwIfAborted()
            // The rest would go out under the next account's name.
            if (epoch !== areaEpoch()) throw new Error('account_left')
            onStored?.(++stored)
          } catch (error) {
            failures.push(error)
          }
        }
      }
      await Promise.all(Array.from({ length: AT_ONCE }, work))
      if (!failures.length) return { items, placed }
      await removeStored(db, placed).catch(() => {})
      throw failures[0]
    },

    /** Links of all photos and previews, by path. */
    async signed(rows: readonly { items?: readonly StoredPhoto[] | null }[]): Promise<Map<string, string>> {
      const paths = rows.flatMap(({ items }) => items ?? []).map(({ path }) => path)
      return storedLinks(db, paths, paths)
    },

    /** Those without a link are left out. */
    attachments: (
      items: readonly StoredPhoto[] | null | undefined,
      links: Map<string, string>,
    ): Attachment[] =>
      (items ?? []).flatMap(({ path, mime, width, height }) => {
        const url = links.get(path)
        const previewUrl = links.get(previewOf(path))
        if (!url) return []
        return {
          kind: 'image',
          url,
          path,
          mime,
          width: width ?? undefined,
          height: height ?? undefined,
          ...(previewUrl && { previewUrl, previewPath: previewOf(path) }),
        }
      }),
  }
}
