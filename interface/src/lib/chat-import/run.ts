import { hasDbCode } from '@/lib/errors/errors'
import { imageSize, isTooLarge } from '@/lib/media/image-size'
import type { ChatImportApi } from '@/lib/messenger/areas/chatImport'
import { photoMime, stepsOf } from './plan'
import type { ImportOrigin, ImportProgress, ImportRow } from './records'

type Bytes = Uint8Array<ArrayBuffer>

export type ImportRunOptions = {
  api: ChatImportApi
  conversationId: string
  source: ImportOrigin
  rows: ImportRow[]
  /** Null: the file is missing, broken or too large, and its row goes as a text. */
  readPhoto: (path: string) => Promise<Bytes | null>
  /** What stands in place of such a photo. */
  photoStub: string
  cancelled: () => boolean
  onProgress: (progress: ImportProgress) => void
  batchSize?: number
}

export const PHOTO_MAX_BYTES = 20 * 1024 * 1024

const KEYS_AT_ONCE = 1000
const BATCH = 200

const SERVER_FULL = 'VE007'
const QUOTA = ['import_photo_quota', 'import_daily_limit', 'VE001', 'VE002', SERVER_FULL]

/** There is no more room for photos, for now. */
export function isPhotoQuota(error: unknown): boolean {
  const { code, message = error } = (error ?? {}) as { code?: unknown; message?: unknown }
  return /^VE00[127]$/.test(String(code)) || QUOTA.some(word => String(message).includes(word))
}

const asText = ({ photo: _, ...row }: ImportRow, stub: string): ImportRow => ({
  ...row,
  body: [stub, row.body].filter(part => part.trim()).join('\n'),
})

/** Of the rows of one minute each gets a microsecond of its own, so that a photo left for the next run finds its place. */
function spread(rows: readonly ImportRow[]): ImportRow[] {
  let nth = 0
  return rows.map((row, n) => {
    nth = row.at === rows[n - 1]?.at ? Math.min(nth + 1, 999) : 0
    return nth ? { ...row, at: row.at.replace('Z', `${String(nth).padStart(3, '0')}Z`) } : row
  })
}

/**
 * A known key of a row that has two stands for one message: the same words some hours apart share one, as the former
 * key of the one and the key of the other.
 */
const isKnown = ({ key, knownBy }: ImportRow, known: Set<string>) =>
  knownBy ? knownBy.some(each => known.delete(each)) : known.has(key)

/** Stores what the conversation doesn't hold yet, one call at a time. Another run goes on where this one ended. */
export async function runImport(options: ImportRunOptions): Promise<ImportProgress> {
  const { api, conversationId, source, rows, cancelled, onProgress } = options
  const taken = { inserted: 0, existed: 0, photos: 0, photosLeft: 0 }
  const progress: ImportProgress = { done: 0, total: rows.length, ...taken }
  let isFull = false

  const known = new Set<string>()
  const keys = rows.flatMap(({ key, knownBy }) => knownBy ?? key)
  for (let from = 0; from < keys.length; from += KEYS_AT_ONCE) {
    if (cancelled()) return { ...progress, cancelled: true }
    const asked = keys.slice(from, from + KEYS_AT_ONCE)
    for (const key of await api.importKnownKeys(conversationId, asked)) known.add(key)
  }
  const missing = spread(rows).filter(row => !isKnown(row, known))
  progress.existed = progress.done = rows.length - missing.length
  onProgress({ ...progress })

  async function sendTexts(batch: ImportRow[]) {
    const { inserted } = await api.importMessages(conversationId, source, batch)
    const blank = batch.filter(({ body }) => !body.trim()).length
    progress.inserted += inserted
    progress.existed += Math.max(0, batch.length - inserted - blank)
    progress.done += batch.length
  }

  async function sendPhoto(row: ImportRow, path: string) {
    const bytes = isFull ? null : await options.readPhoto(path)
    if (isFull) {
      progress.photosLeft += 1
    } else if (!bytes?.length || bytes.length > PHOTO_MAX_BYTES || isTooLarge(bytes)) {
      const stub = asText(row, options.photoStub)
      progress.inserted += (await api.importMessages(conversationId, source, [stub])).inserted
    } else {
      const photo = { bytes, mime: photoMime(path) ?? 'image/jpeg', ...imageSize(bytes) }
      try {
        const isNew = await api.importPhoto(conversationId, source, row, photo)
        progress.inserted += Number(isNew)
        progress.photos += Number(isNew)
        progress.existed += Number(!isNew)
      } catch (error) {
        if (!isPhotoQuota(error)) throw error
        isFull = true
        progress.serverFull = hasDbCode(error, SERVER_FULL)
        progress.photosLeft += 1
      }
    }
    progress.done += 1
  }

  for (const step of stepsOf(missing, options.batchSize ?? BATCH)) {
    if (cancelled()) return { ...progress, cancelled: true }
    if (step.kind === 'text') await sendTexts(step.rows)
    else await sendPhoto(step.row, step.row.photo!)
    onProgress({ ...progress })
  }
  return { ...progress, cancelled: false }
}
