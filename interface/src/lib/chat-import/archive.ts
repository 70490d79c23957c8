/*
 * Turns a picked file or folder into an opened export: one chat, or several to choose from, with
 * access to their media. A zip, a lone file and a folder are first brought to the same shape, so
 * that `openArchive` can work by paths alone. It looks for a Telegram export first and only then
 * tries the texts as WhatsApp's. Media are read later through the same archive, so its source has
 * to stay readable after opening.
 */
import { EXPORT_MAX_BYTES, ImportFileError } from './file-error'
import type { ImportedChat, ImportSource } from './records'
import { parseTelegram, type TelegramChatEntry, telegramChats } from './telegram'
import { utf8 } from './text'
import { looksLikeWhatsApp, parseWhatsApp, whatsAppTitle } from './whatsapp'
import { isZip, readZipEntries, readZipEntry } from './zip'

type Bytes = Uint8Array<ArrayBuffer>

/** An export, whatever it came as. */
export type ImportArchive = {
  name: string
  paths: string[]
  /** As declared; 0 for an unknown path. */
  size: (path: string) => number
  read: (path: string) => Promise<Bytes>
}

/** They take the path in a message's `file`. */
type ExportFiles = {
  readFile: (path: string) => Promise<Bytes>
  fileSize: (path: string) => number
}

export type OpenedExport = ExportFiles &
  (
    | { kind: 'chat'; chat: ImportedChat }
    | { kind: 'choose'; chats: TelegramChatEntry[]; pick: (entry: TelegramChatEntry) => ImportedChat }
  )

function archiveOf<T extends { size: number }>(
  name: string,
  files: (readonly [path: string, file: T])[],
  read: (file: T) => Promise<Bytes>,
): ImportArchive {
  // If two files share a path, the later one answers for it, though `paths` lists both.
  const byPath = new Map(files)
  return {
    name,
    paths: files.map(([path]) => path),
    size: path => byPath.get(path)?.size ?? 0,
    // Being async, it answers an unknown path with a rejected promise, which a caller's `.catch`
    // can handle.
    read: async path => {
      const file = byPath.get(path)
      if (!file) throw new ImportFileError('import_no_file')
      return read(file)
    },
  }
}

const readWhole = (source: ImportSource) => source.read(0, source.size)

export async function archiveFromFile(name: string, source: ImportSource): Promise<ImportArchive> {
  // Four bytes are enough to decide; the file's name plays no part.
  if (isZip(await source.read(0, 4))) {
    const entries = await readZipEntries(source)
    return archiveOf(
      name,
      entries.map(entry => [entry.name, entry]),
      entry => readZipEntry(source, entry),
    )
  }
  // The one file answers for whatever path is asked, so only `paths` tells that no media came with
  // it.
  return { name, paths: [name], size: () => source.size, read: () => readWhole(source) }
}

export const archiveFromFolder = (name: string, files: { path: string; source: ImportSource }[]) =>
  archiveOf(
    name,
    files.map(({ path, source }) => [path, source]),
    readWhole,
  )

async function readText(archive: ImportArchive, path: string): Promise<string> {
  // Checked against the declared size, before anything is read into memory.
  if (archive.size(path) > EXPORT_MAX_BYTES) throw new ImportFileError('import_too_big')
  return utf8(await archive.read(path))
}

async function readJson(archive: ImportArchive, path: string): Promise<unknown> {
  try {
    return JSON.parse(await readText(archive, path))
  } catch (error) {
    // A text that is too big keeps its own error; a JSON syntax error becomes
    // `import_unknown_file`.
    throw error instanceof ImportFileError ? error : new ImportFileError('import_unknown_file')
  }
}

/**
 * The place after the last slash: 4 for `A/B/c.txt`, and 0 without a slash, so slicing there gives
 * the folder with its slash, or the bare file name.
 */
const lastSlash = (path: string) => path.lastIndexOf('/') + 1

const depth = (path: string) => path.split('/').length

async function openTelegram(archive: ImportArchive, path: string): Promise<OpenedExport> {
  const chats = telegramChats(await readJson(archive, path))
  const [first, second] = chats
  if (!first) throw new ImportFileError('import_unknown_file')
  const folder = path.slice(0, lastSlash(path))
  const known = new Set(archive.paths)
  // With the export at `A/result.json`, `photos/1.jpg` becomes `A/photos/1.jpg` if the archive has
  // it, and otherwise is passed on unchanged.
  const pathOf = (file: string) => (known.has(folder + file) ? folder + file : file)
  const pick = (entry: TelegramChatEntry) => {
    const chat = parseTelegram(entry)
    for (const message of chat.messages)
      if (message.file && !known.has(folder + message.file)) message.file = null
    return chat
  }
  const files: ExportFiles = {
    readFile: file => archive.read(pathOf(file)),
    fileSize: file => archive.size(pathOf(file)),
  }
  // A single chat is parsed at once; of several, each is parsed only when `pick` is called for it.
  return second ? { kind: 'choose', chats, pick, ...files } : { kind: 'chat', chat: pick(first), ...files }
}

/**
 * Null means that the text is no chat, and the caller goes on to the next one.
 */
async function openWhatsApp(archive: ImportArchive, path: string): Promise<OpenedExport | null> {
  const text = await readText(archive, path)
  if (!looksLikeWhatsApp(text)) return null
  const folder = path.slice(0, lastSlash(path))
  const known = new Set(archive.paths)
  const title = whatsAppTitle(archive.name) ?? whatsAppTitle(path.slice(lastSlash(path)))
  const chat = parseWhatsApp(text, name => known.has(folder + name), title)
  // Full paths from here on, which is why `archive.read` and `archive.size` can be handed out as
  // they are.
  for (const message of chat.messages) if (message.file) message.file = folder + message.file
  return { kind: 'chat', chat, readFile: archive.read, fileSize: archive.size }
}

/** Finds the chats in whatever was picked. */
export async function openArchive(archive: ImportArchive): Promise<OpenedExport> {
  // Drops a path if any of its parts starts with a dot or with `__MACOSX`, such as
  // `.old/result.json`.
  const paths = archive.paths.filter(path => !/(?:^|\/)(?:__MACOSX|\.)/.test(path))
  const byDepth = (one: string, other: string) => depth(one) - depth(other)

  const isOnlyJson = paths.length === 1 && /\.json$/i.test(paths[0]!)
  const [json] = isOnlyJson ? paths : paths.filter(path => /(?:^|\/)result\.json$/i.test(path)).sort(byDepth)
  if (json) return openTelegram(archive, json)

  // 0 for `_chat.txt` and 1 for other names, so the former sort first; depth only breaks ties.
  const isOther = (path: string) => Number(!/_chat\.txt$/i.test(path))
  const texts = paths.filter(path => /\.txt$/i.test(path))
  for (const path of texts.sort((one, other) => isOther(one) - isOther(other) || byDepth(one, other))) {
    const opened = await openWhatsApp(archive, path)
    if (opened) return opened
  }
  throw new ImportFileError('import_unknown_file')
}
