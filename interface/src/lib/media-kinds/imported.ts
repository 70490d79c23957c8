import type { ImportedMark, MessageView } from '@/lib/messenger/records/message'

/** The columns of a stored message that tell where it was imported from. */
type ImportedRow = {
  sender_id: string | null
  imported_from?: string | null
  /** The person as whom the row was imported. */
  imported_as?: string | null
  imported_mine?: boolean | null
  imported_author?: string | null
}

/** Nothing for a message that was written here. */
export function importedView(
  row: ImportedRow,
  viewerId: string,
): { mine: boolean; mark: ImportedMark } | undefined {
  const source = row.imported_from
  if (source !== 'telegram' && source !== 'whatsapp') return undefined
  // Imported rows are stored as sent by whoever did the import.
  const { sender_id: importer, imported_as, imported_mine, imported_author } = row
  const as = imported_as ?? (imported_mine ? importer : null)
  return {
    mine: as === viewerId,
    mark: { source, author: imported_author?.trim() || null, as, byMe: importer === viewerId },
  }
}

/** Neighbours with the same key are one author's series: one import holds several authors. */
export function seriesKey({ senderId, mine, imported }: Pick<MessageView, 'senderId' | 'mine' | 'imported'>) {
  if (!imported) return senderId
  return `${senderId}|${mine ? 'me' : `in:${imported.author ?? ''}`}`
}
