import { StickerToolsError } from '@/lib/backend/sticker-tools'
import type { StickerFile } from '@/lib/messenger/areas/stickers'
import { dropSources, type EditorSource, STICKER_SOURCE_MAX_BYTES } from './sources'
import { stickerFromAsset, stopsBatch } from './unedited'

type Ways = {
  /** False once the person has left the account. */
  stillMine: () => boolean
  store: (file: StickerFile) => Promise<unknown>
  onProgress: (done: number) => void
  make?: (source: EditorSource) => Promise<StickerFile>
}

/** Makes stickers one after the other, so that only one file at a time is held. Null: the account was left. */
export async function makeBatch(
  sources: readonly EditorSource[],
  { stillMine, store, onProgress, make = stickerFromAsset }: Ways,
): Promise<{ saved: number; failure: unknown } | null> {
  let saved = 0
  let failure: unknown
  try {
    for (const [at, source] of sources.entries()) {
      try {
        if (source.fileSize > STICKER_SOURCE_MAX_BYTES) throw new StickerToolsError('too_big', 413)
        const file = await make(source)
        if (!stillMine()) return null
        await store(file)
        saved++
      } catch (error) {
        failure = error
        if (stopsBatch(error)) break
      }
      if (!stillMine()) return null
      onProgress(at + 1)
    }
    return stillMine() ? { saved, failure } : null
  } finally {
    dropSources(sources)
  }
}
