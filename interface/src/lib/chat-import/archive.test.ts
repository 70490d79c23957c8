/*
 * Checks how in-memory folders and files become an opened chat: which file is taken as the export,
 * how media paths are resolved, and which error comes out when nothing fits. Small helpers build
 * Telegram and WhatsApp texts, open them as a folder or as one file, and insist that a single chat
 * came out. The tests then look at the chat's messages and at what `readFile` and `fileSize`
 * answer for their paths. The last test goes through the export reader instead, with real File
 * objects.
 */
import { expect, test } from 'vitest'
import { archiveFromFile, archiveFromFolder, openArchive } from './archive'
import { createExportReader } from './export-reader'
import { EXPORT_MAX_BYTES } from './file-error'
import { fileOf, fixture } from './test-files'
import { utf8 } from './text'

const openFolder = (files: Record<string, string>, name = 'Export') =>
  openArchive(
    archiveFromFolder(
      name,
      Object.entries(files).map(([path, text]) => ({ path, source: fileOf(text) })),
    ),
  )

const openFile = async (name: string, content: Parameters<typeof fileOf>[0]) =>
  openArchive(await archiveFromFile(name, fileOf(content)))

/**
 * Narrows the result to the variant that has `chat`, so a test fails at once if a choice was
 * offered instead.
 */
async function openChat(opening: ReturnType<typeof openArchive>) {
  const opened = await opening
  if (opened.kind !== 'chat') throw new Error('Several chats')
  return opened
}

const telegramChat = (name: string, ...messages: object[]) => ({
  name,
  messages: messages.map(message => ({
    type: 'message',
    date_unixtime: '1578866700',
    text: 'hi',
    ...message,
  })),
})

const json = JSON.stringify
const pictures = json(telegramChat('Anna', { photo: 'photos/1.jpg' }, { photo: 'photos/2.jpg' }))
const whatsApp = ['hi', 'pic.jpg (file attached)', 'lost.jpg (file attached)']
  .map(text => `12/01/2020, 10:00 - Anna: ${text}`)
  .join('\n')

test('Of an archive of 3 GB only the end, the directory and the chat are read', async () => {
  const bytes = fixture('telegram.zip')
  // The closing record of a zip without a comment is its last 22 bytes. At offset 16 it holds the
  // place of the directory, a little-endian 32-bit number.
  const end = new DataView(bytes.buffer, bytes.length - 22)
  // The hole is put right before the directory, and the record is then moved on by the same 3e9
  // bytes, which still fits in 32 unsigned bits.
  const hole = { at: end.getUint32(16, true), size: 3e9 }
  end.setUint32(16, hole.at + hole.size, true)
  const file = fileOf(bytes, hole)
  const { chat, readFile, fileSize } = await openChat(openArchive(await archiveFromFile('Семья.zip', file)))

  expect(chat.title).toBe('Аня')
  expect(chat.messages.map(message => message.file)).toEqual(['photos/фото 1.jpg', null])
  const read = file.reads.map(([, length]) => length).reduce((sum, length) => sum + length)
  // 65,557 is the 22-byte record plus the longest comment a zip allows, 65,535: the farthest back
  // that the end may have to be looked for.
  expect(read).toBeLessThan(65_557 + bytes.length)
  expect(utf8(await readFile('photos/фото 1.jpg'))).toBe('a photo')
  expect(fileSize('photos/фото 1.jpg')).toBe(7)
})

test('Media lie beside the chat’s file, wherever that is', async () => {
  const telegram = await openChat(
    openFolder({
      'A/B/result.json': '{}',
      'A/Result.JSON': pictures,
      'A/photos/2.jpg': 'two',
      'photos/1.jpg': '',
    }),
  )
  // `A/Result.JSON` lies at depth 2 and wins over `A/B/result.json` at depth 3. Only `A/` is
  // searched for its media, so `photos/1.jpg` at the top isn't found.
  expect(telegram.chat.messages.map(message => message.file)).toEqual([null, 'photos/2.jpg'])
  expect(utf8(await telegram.readFile('photos/2.jpg'))).toBe('two')

  const other = await openChat(openFolder({ 'A/_chat.txt': whatsApp, 'A/pic.jpg': 'pic', 'lost.jpg': '' }))
  // A plain message has `undefined`, a missing attachment `null`. For WhatsApp a found file
  // carries its full path in the archive, while Telegram's stays relative to the export.
  expect(other.chat.messages.map(message => message.file)).toEqual([undefined, 'A/pic.jpg', null])
  expect(utf8(await other.readFile('A/pic.jpg'))).toBe('pic')
  await expect(other.readFile('A/lost.jpg')).rejects.toThrow('import_no_file')
  expect(other.fileSize('A/lost.jpg')).toBe(0)
})

test('A chat’s file opens alone, without its media', async () => {
  for (const [name, text] of [
    ['export.json', pictures],
    ['WhatsApp Chat with Anna.txt', whatsApp],
  ] as const) {
    // A lone .json may have any name, so `export.json` is still opened as Telegram's.
    const { chat } = await openChat(openFile(name, text))
    expect([chat.title, chat.messages.filter(({ file }) => file)]).toEqual(['Anna', []])
  }
})

// The second case would fail on its broken `__MACOSX/result.json` if that weren't filtered out
// first. In the third, `_chat.txt` and `readme.txt` are tried and passed over before the deeper
// text is reached.
test.each<[string, Record<string, string>, string]>([
  ['Telegram’s before WhatsApp’s', { '_chat.txt': whatsApp, 'a/result.json': pictures }, 'telegram'],
  [
    'one that isn’t hidden',
    { '.old/result.json': pictures, '__MACOSX/result.json': '{', 'a.txt': whatsApp },
    'whatsapp',
  ],
  [
    'a text that is a chat',
    { '_chat.txt': 'notes', 'readme.txt': 'notes', 'a/b/c.TXT': whatsApp },
    'whatsapp',
  ],
])('Of several files it takes %s', async (_, files, source) => {
  expect((await openChat(openFolder(files))).chat.source).toBe(source)
})

test('The chat is named after the archive first', async () => {
  const files = { 'WhatsApp Chat with Boris.txt': whatsApp }
  expect((await openChat(openFolder(files, 'WhatsApp Chat - Anna.zip'))).chat.title).toBe('Anna')
  // "Downloads" yields no title, so the name of the text file decides.
  expect((await openChat(openFolder(files, 'Downloads'))).chat.title).toBe('Boris')
})

test('A full export lets the person choose', async () => {
  const list = [
    telegramChat('Anna', { photo: 'photos/1.jpg' }),
    telegramChat('Empty'),
    telegramChat('Boris', {}, {}),
  ]
  // The chat without messages isn't offered, so two of the three remain.
  const opened = await openFolder({ 'A/result.json': json({ chats: { list } }), 'A/photos/1.jpg': '' })
  if (opened.kind !== 'choose') throw new Error('One chat')
  expect(opened.chats.map(({ name, count }) => [name, count])).toEqual([
    ['Anna', 1],
    ['Boris', 2],
  ])
  // Media are matched on picking: `photos/1.jpg` is kept because `A/photos/1.jpg` exists beside
  // the export.
  expect(opened.pick(opened.chats[0]!).messages[0]!.file).toBe('photos/1.jpg')
})

// A `data.json` counts only when it is the sole file. A broken `result.json` ends the search, even
// with a readable WhatsApp text next to it.
test.each<[string, Record<string, string>]>([
  ['nothing', {}],
  ['other texts', { 'notes.txt': 'notes', 'data.json': pictures }],
  ['a broken export', { 'result.json': '{', '_chat.txt': whatsApp }],
  ['an export without chats', { 'result.json': '{"chats": {"list": []}}' }],
])('A folder with %s holds no chat', async (_, files) => {
  await expect(openFolder(files)).rejects.toThrow('import_unknown_file')
})

test('A file that only is named like an archive holds no chat', async () => {
  for (const content of ['', 'PK', 'not a zip'])
    await expect(openFile('chat.zip', content)).rejects.toThrow('import_unknown_file')
})

// The limit itself is still allowed. The source rejects with "was read", which shows that the
// smaller size got as far as reading and the larger one was refused before it.
test.each([
  [EXPORT_MAX_BYTES, 'was read'],
  [EXPORT_MAX_BYTES + 1, 'import_too_big'],
])('The text of a chat of %d bytes: %s', async (size, message) => {
  const source = { size, read: () => Promise.reject(new Error('was read')) }
  const archive = archiveFromFolder('Chat', [{ path: '_chat.txt', source }])
  await expect(openArchive(archive)).rejects.toThrow(message)
})

test('What only calls itself a photo is none', async () => {
  // These four bytes are how a JPEG begins; the other file has the right name but holds HTML.
  const photo = new Uint8Array([0xff, 0xd8, 0xff, 0xe0])
  const files = [
    { path: 'Export/result.json', file: new File([pictures], '') },
    { path: 'Export/photos/1.jpg', file: new File(['<html>'], '') },
    { path: 'Export/photos/2.jpg', file: new File([photo], '') },
  ]
  const reader = createExportReader({ name: 'Export', isFolder: true, files })
  // `photo` uses what `open` has stored, so this has to come first.
  await reader.open()
  expect([await reader.photo('photos/1.jpg'), await reader.photo('photos/2.jpg')]).toEqual([null, photo])
})
