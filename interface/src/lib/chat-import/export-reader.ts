import { isPicture } from '@/lib/media/image-size'
import { archiveFromFile, archiveFromFolder, type OpenedExport, openArchive } from './archive'
import { ImportFileError } from './file-error'
import type { PickedExport } from './pick'
import {
  authorsOf,
  guessMe,
  type ImportAuthor,
  type ImportStubTexts,
  type ImportSummary,
  planRows,
  summaryOf,
} from './plan'
import type { ImportedChat, ImportOrigin, ImportRow, ImportSource } from './records'
import { PHOTO_MAX_BYTES } from './run'

/** What a person sees of a chat before it is imported. */
export type ChatPreview = {
  source: ImportOrigin
  title: string | null
  summary: ImportSummary
  authors: ImportAuthor[]
  /** Who they probably are. */
  me: string | null
}

type ExportView =
  { kind: 'chat'; preview: ChatPreview } | { kind: 'choose'; chats: { name: string; count: number }[] }

const ROWS_AT_ONCE = 1000

const sourceOf = (file: File): ImportSource => ({
  size: file.size,
  async read(offset, length) {
    try {
      return new Uint8Array(await file.slice(offset, offset + length).arrayBuffer())
    } catch {
      throw new ImportFileError('import_no_file')
    }
  },
})

export const archiveOf = ({ name, files, isFolder }: PickedExport) =>
  isFolder
    ? archiveFromFolder(
        name,
        files.map(({ path, file }) => ({ path, source: sourceOf(file) })),
      )
    : archiveFromFile(name, sourceOf(files[0]!.file))

/** Reads one export. It takes seconds and much memory, so it lives in a worker: what it answers is small. */
export function createExportReader(picked: PickedExport) {
  let opened: OpenedExport
  let chat: ImportedChat
  let rows: ImportRow[] = []

  function show(next: ImportedChat): ChatPreview {
    chat = next
    const { source, title } = chat
    const authors = authorsOf(chat)
    return { source, title, summary: summaryOf(chat), authors, me: guessMe(chat, authors) }
  }

  return {
    async open(): Promise<ExportView> {
      opened = await openArchive(await archiveOf(picked))
      if (opened.kind === 'chat') return { kind: 'chat', preview: show(opened.chat) }
      return { kind: 'choose', chats: opened.chats.map(({ name, count }) => ({ name, count })) }
    },
    /** One of several chats, by its place among them. */
    async choose(place: number): Promise<ChatPreview> {
      if (opened.kind !== 'choose') throw new Error('One chat')
      return show(opened.pick(opened.chats[place]!))
    },
    /** Answers how many rows there are. */
    async plan(me: string | null, texts: ImportStubTexts): Promise<number> {
      rows = planRows(chat, me, texts)
      return rows.length
    },
    /** The next ones from there on. */
    rows: async (from: number): Promise<ImportRow[]> => rows.slice(from, from + ROWS_AT_ONCE),
    async photo(path: string): Promise<Uint8Array<ArrayBuffer> | null> {
      if (opened.fileSize(path) > PHOTO_MAX_BYTES) return null
      const bytes = await opened.readFile(path).catch((error: Error) => {
        // The file itself is out of reach, with all photos that are still to come: none of them is lost yet.
        if (error.message === 'import_no_file') throw error
        return null
      })
      // A backend refuses anything else, and the run would end here each time.
      return bytes && isPicture(bytes) ? bytes : null
    },
  }
}

export type ExportReader = ReturnType<typeof createExportReader>
