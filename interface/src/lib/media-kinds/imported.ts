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
  const byMe = row.sender_id === viewerId
  return {
    mine: row.imported_as ? row.imported_as === viewerId : byMe && row.imported_mine === true,
    mark: { source, author: row.imported_author?.trim() || null, byMe },
  }
}

/** Neighbours with the same key are one author's series: one import holds several authors. */
export function seriesKey({ senderId, mine, imported }: Pick<MessageView, 'senderId' | 'mine' | 'imported'>) {
  if (!imported) return senderId
  return `${senderId}|${mine ? 'me' : `in:${imported.author ?? ''}`}`
}
