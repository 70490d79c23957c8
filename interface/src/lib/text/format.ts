export type Selection = Readonly<{ start: number; end: number }>

export type EditResult = Readonly<{ text: string; selection: Selection }>

/** What stands on each side of a marked text. */
export const FORMAT_MARK = {
  bold: '**',
  italic: '__',
  underline: '++',
  strike: '~~',
  mono: '`',
  spoiler: '||',
} as const

export type FormatKind = keyof typeof FORMAT_MARK | 'link'

/** By place on the keyboard, so that they work in every layout. */
const KEYS: Record<string, FormatKind> = { KeyB: 'bold', KeyI: 'italic', KeyU: 'underline', KeyK: 'link' }
const SHIFT_KEYS: Record<string, FormatKind> = { KeyX: 'strike', KeyM: 'mono', KeyP: 'spoiler' }

/** For a key pressed together with Ctrl or Cmd, and without Alt. */
export const formatForKey = (code: string, shift: boolean): FormatKind | null =>
  (shift ? SHIFT_KEYS : KEYS)[code] ?? null

/** What each line holds without the spaces around it. */
const LINE_WORDS = /\S(?:[^\n]*\S)?/g

const WEB_ADDRESS = /^(?:https?:\/\/|www\.)\S*$/i

/** The text around the selection and in it, whichever end comes first. */
function parts(text: string, { start, end }: Selection) {
  const within = (offset: number) => Math.min(Math.max(offset, 0), text.length)
  const from = within(Math.min(start, end))
  const to = within(Math.max(start, end))
  return { before: text.slice(0, from), selected: text.slice(from, to), after: text.slice(to) }
}

/** `inside` between the two texts, with the selection `from` to `to` counted from where it begins. */
const replaced = (before: string, inside: string, after: string, from: number, to = from): EditResult => ({
  text: before + inside + after,
  selection: { start: before.length + from, end: before.length + to },
})

/** What a block needs around it to stand on lines of its own. */
const lineBreaks = (before: string, after: string) => ({
  lead: before === '' || before.endsWith('\n') ? '' : '\n',
  trail: after === '' || after.startsWith('\n') ? '' : '\n',
})

function applyLink(before: string, selected: string, after: string): EditResult {
  const core = selected.trim()
  const lead = selected.slice(0, selected.indexOf(core))
  const trail = selected.slice(lead.length + core.length)
  if (WEB_ADDRESS.test(core)) return replaced(before + lead, `[](${core})`, trail + after, 1)
  if (core === '' || core.includes('\n')) {
    return replaced(before, `[${selected}]()`, after, selected.length + 3)
  }
  return replaced(before + lead, `[${core}]()`, trail + after, core.length + 3)
}

/** Marks end with their line, so each line has its own; blank ones need none. */
const markLines = (text: string, mark: string) => text.replace(LINE_WORDS, line => mark + line + mark)

/** Takes the marks off each line that has them, or else off the ends of the whole. */
function unmark(text: string, mark: string): string {
  const size = mark.length
  const marked = (line: string) => line.length > 2 * size && line.startsWith(mark) && line.endsWith(mark)
  const lines = text.match(LINE_WORDS) ?? []
  if (!lines.every(marked)) return text.slice(size, -size)
  return text.replace(LINE_WORDS, line => line.slice(size, -size))
}

function applyMark(
  before: string,
  selected: string,
  after: string,
  kind: keyof typeof FORMAT_MARK,
): EditResult {
  const mark = FORMAT_MARK[kind]
  const size = mark.length
  if (selected === '') return replaced(before, mark + mark, after, size)
  if (before.endsWith(mark) && after.startsWith(mark)) {
    const inside = unmark(mark + selected + mark, mark)
    return replaced(before.slice(0, -size), inside, after.slice(size), 0, inside.length)
  }
  if (selected.length > 2 * size && selected.startsWith(mark) && selected.endsWith(mark)) {
    const inside = unmark(selected, mark)
    return replaced(before, inside, after, 0, inside.length)
  }
  if (kind === 'mono' && selected.includes('\n')) {
    const { lead, trail } = lineBreaks(before, after)
    const open = `${lead}\`\`\`\n`
    return replaced(
      before,
      `${open}${selected}\n\`\`\`${trail}`,
      after,
      open.length,
      open.length + selected.length,
    )
  }
  const marked = markLines(selected, mark)
  if (marked === selected) return replaced(before, selected, after, 0, selected.length)
  return replaced(before, marked, after, marked.indexOf(mark) + size, marked.lastIndexOf(mark))
}

/** Formats the selection; a second time takes the marks off again. */
export function applyFormat(text: string, selection: Selection, kind: FormatKind): EditResult {
  const { before, selected, after } = parts(text, selection)
  return kind === 'link' ? applyLink(before, selected, after) : applyMark(before, selected, after, kind)
}

/** Puts an empty table in place of the selection, its first title selected. */
export function insertTable(text: string, selection: Selection, titles: readonly string[]): EditResult {
  const { before, after } = parts(text, selection)
  const { lead, trail } = lineBreaks(before, after)
  const row = (cell: string) => `|${`${cell}|`.repeat(titles.length)}`
  const table = [`| ${titles.join(' | ')} |`, row('---'), row('  ')].join('\n')
  const first = lead.length + '| '.length
  return replaced(before, lead + table + trail, after, first, first + (titles[0]?.length ?? 0))
}
