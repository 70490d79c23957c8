/*
 * Reads the text of an exported chat into messages. `parseWhatsApp` evens out the line ends, goes
 * through the headers once to settle the order of day and month, and goes through them again to
 * build messages. For each header `splitAuthor` takes off the name and `contentOf` decides whether
 * the rest is an attachment, a label, plain text or nothing a person wrote. `looksLikeWhatsApp`
 * and `whatsAppTitle` work on their own, from the first lines and the file name.
 */
import type { ImportedChat, ImportedMessage } from './records'
import {
  clockHere,
  dateOrder,
  headerClock,
  headersOf,
  readHeader,
  splitAuthor,
  withoutLeadingMarks,
  withoutMarks,
} from './whatsapp-header'
import { attachmentName, kindOfFile, kindOfLabel } from './whatsapp-media'

type Content = Pick<ImportedMessage, 'kind' | 'text' | 'file' | 'fileName'>

/**
 * Compared in lower case and without the angle brackets, so entries must be written that way.
 */
const EDITED = new Set([
  'this message was edited',
  'сообщение изменено',
  'это сообщение было изменено',
  'хабар өзгертілді',
  'хабарлама өзгертілді',
])

/**
 * Compared in lower case and without a final full stop.
 */
const DELETED = new Set([
  'this message was deleted',
  'you deleted this message',
  'это сообщение удалено',
  'это сообщение было удалено',
  'вы удалили это сообщение',
  'бұл хабар жойылды',
  'бұл хабарлама жойылды',
  'сіз бұл хабар жойдыңыз',
  'сіз бұл хабарламаны жойдыңыз',
])

const OMITTED = /(?:omitted|отсутствует|не сохранен[оа]?|жоқ|алынып тасталды)$/i

/**
 * People use these words too, so a hit counts only in a text that begins with a direction mark.
 */
const SYSTEM_PHRASE = new RegExp(
  [
    'end-to-end encrypted',
    'шифрованием',
    'шифрлау',
    'created (?:the )?group',
    'создал[аи]?(?:\\(а\\))? группу',
    '\\b(?:added|removed|left|joined)\\b',
    'добавил|удалил|вышел|вышла|присоедин',
    'changed (?:the )?(?:subject|group|this group|their phone)',
    'изменил(?:\\(а\\)|а)?\\s(?:тему|описание|значок|номер)',
    'disappearing messages',
    'исчезающ',
    'missed (?:voice|video) call',
    'пропущенный (?:аудио|видео)?звонок',
  ].join('|'),
  'i',
)

function withoutEditNote(body: string): string {
  // Ends early for the many texts that cannot carry the note; any other text in angle brackets at
  // the end is left alone.
  if (!body.endsWith('>')) return body
  const start = body.lastIndexOf('<')
  return EDITED.has(body.slice(start + 1, -1).toLowerCase()) ? body.slice(0, start).trimEnd() : body
}

/** Null for what nobody wrote: notes of the messenger and what is left of deleted messages. */
function contentOf(text: string, exists: (name: string) => boolean): Content | null {
  const whole = text.trimEnd()
  // The messenger marks what it writes itself.
  const marked = /^[\u200e\u200f]/.test(whole)
  const body = withoutEditNote(withoutLeadingMarks(whole))
  const end = body.indexOf('\n')
  // Marks are taken out of the line that is compared with patterns, while `body` keeps those
  // inside it for the imported text.
  const first = withoutMarks(end < 0 ? body : body.slice(0, end)).trim()
  const more = end < 0 ? '' : body.slice(end).trim()

  const fileName = attachmentName(first, exists)
  if (fileName)
    return { kind: kindOfFile(fileName), text: more, file: exists(fileName) ? fileName : null, fileName }
  // A label in angle brackets must stand alone, since people can write such a line above a text.
  // One without brackets needs the mark, at most 40 characters and a fitting end, but may have a
  // caption below.
  const label = /^<[^<>]{3,60}>$/.test(first) ? !more : marked && first.length <= 40 && OMITTED.test(first)
  if (label) return { kind: kindOfLabel(first), text: more, file: null }
  if (!more && DELETED.has(first.toLowerCase().replace(/\.$/, ''))) return null
  if (marked && SYSTEM_PHRASE.test(first)) return null
  return withoutMarks(body).trim() ? { kind: 'text', text: body } : null
}

/** `exists` tells whether an attachment of that name lies beside the text. */
export function parseWhatsApp(
  text: string,
  exists: (name: string) => boolean = () => false,
  title: string | null = null,
): ImportedChat {
  // `\r\n` has to go first: replacing a lone `\r` before it would turn one line break into two.
  const whole = text
    .replace(/^\ufeff/, '')
    .replaceAll('\r\n', '\n')
    .replaceAll('\r', '\n')
  // Read twice and never kept: half a million headers would fill the memory.
  const order = dateOrder(headersOf(whole))
  const messages: ImportedMessage[] = []
  for (const header of headersOf(whole)) {
    const said = splitAuthor(header.rest)
    const content = said && contentOf(said.text, exists)
    // Notes still took part in settling the date order above; they are left out only here.
    if (!content) continue
    const clock = headerClock(header, order)
    // `clock` holds the written time as UTC and is the same on any device; `at` is the moment when
    // a clock on this one showed it.
    messages.push({ at: clockHere(clock), clock, author: said.author, ...content })
  }
  return { source: 'whatsapp', title, messages }
}

export function looksLikeWhatsApp(text: string): boolean {
  const lines = text.slice(0, 8000).split('\n').slice(0, 20)
  // A single hit could be a date pasted into some other text, so two are needed. Lines without ':
  // ' are not counted, as they name no author.
  return lines.filter(line => line.includes(': ') && readHeader(line)).length >= 2
}

/** The chat's name in the name of its export. */
export function whatsAppTitle(name: string): string | null {
  const title =
    /(?:WhatsApp Chat with|WhatsApp Chat -|Чат WhatsApp с|WhatsApp чаты:?|Чат WhatsApp -)\s*(.+)$/i.exec(
      name.replace(/\.(txt|zip)$/i, ''),
    )?.[1]
  return title?.trim() || null
}
