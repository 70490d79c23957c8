import type { ImportOrigin, ImportRow } from '@/lib/chat-import/records'

export type ImportPhoto = {
  bytes: Uint8Array<ArrayBuffer>
  mime: string
  width?: number
  height?: number
}

export interface ChatImportApi {
  /** At most 200 rows. `skipped`: they were there already. */
  importMessages: (
    conversationId: string,
    source: ImportOrigin,
    rows: ImportRow[],
  ) => Promise<{ inserted: number; skipped: number }>
  /** Those of the keys that the conversation holds. */
  importKnownKeys: (conversationId: string, keys: string[]) => Promise<string[]>
  /** False: it was there already. */
  importPhoto: (
    conversationId: string,
    source: ImportOrigin,
    row: ImportRow,
    photo: ImportPhoto,
  ) => Promise<boolean>
}
