// Texts of bots with `parse_mode`: bold, italic, code and links in the marks that people's own texts have.

type Mark = 'bold' | 'italic' | 'code'
/**
 * Both may be absent: an empty style belongs to a tag or sign that is understood and taken out,
 * but has no look here.
 */
type Style = { mark?: Mark; link?: string }
type Piece = { text: string; styles: readonly Style[] }

/**
 * Other tags are taken out too, but leave their text without a mark.
 */
const TAGS: Record<string, Mark> = {
  b: 'bold',
  strong: 'bold',
  i: 'italic',
  em: 'italic',
  code: 'code',
  pre: 'code',
}
/**
 * Each piece copies the list of open tags, so the cap bounds the work for a text that is nothing
 * but tags. Further ones are dropped.
 */
const MOST_OPEN = 100
const NAMED: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"' }

/**
 * One pass over the text, so what a replacement gives isn't read again: `&amp;lt;` ends as `&lt;`.
 */
const plain = (html: string) =>
  html.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|(lt|gt|amp|quot));/gi, (whole, number, hex, name) => {
    if (name) return NAMED[name.toLowerCase()]!
    const code = number ? Number(number) : Number.parseInt(hex, 16)
    // `fromCodePoint` throws above 0x10ffff, so such a number stays as it was written, as does
    // zero.
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

function piecesOfHtml(html: string): Piece[] {
  const open: (Style & { tag: string })[] = []
  const pieces: Piece[] = []
  // A tag, a run without `<`, or a single `<`: between them they take in each character, so "1 <
  // 2" loses nothing.
  for (const [text, end, name, more = ''] of html.matchAll(/<(\/?)([a-z][\w-]*)([^<>]*)>|[^<]+|</gi)) {
    const tag = name?.toLowerCase()
    if (!tag) pieces.push({ text: plain(text), styles: [...open] })
    else if (end) {
      // Closes the last tag of that name and leaves the others open: in `<b><i>x</b>y</i>` the y
      // is still italic. An end without a beginning is ignored.
      const at = open.findLastIndex(each => each.tag === tag)
      if (at >= 0) open.splice(at, 1)
    } else if (open.length < MOST_OPEN) {
      const [, quoted, single] = /\bhref\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(more) ?? []
      open.push({ tag, mark: TAGS[tag], link: tag === 'a' ? plain(quoted ?? single ?? '') : undefined })
    }
  }
  return pieces
}

/** The newer form has more signs than the older one, and `\` before any of them that is meant. */
const SIGNS: Record<string, Record<string, Style>> = {
  markdown: { '*': { mark: 'bold' }, _: { mark: 'italic' } },
  markdownv2: { '*': { mark: 'bold' }, _: { mark: 'italic' }, __: {}, '~': {}, '||': {} },
}

/**
 * The order matters: an escaped sign comes before the sign, three backticks before one, and `__`
 * before `_`. The last part takes any character, so no text is lost.
 */
const PARTS = new RegExp(
  [
    /\\[!-/:-@[-`{-~]/,
    /```(?:\w*\n)?([\s\S]+?)```/,
    /`([^`]+)`/,
    // Lengths, or a text of brackets alone would take long.
    /\[((?:\\.|[^[\]\\]){1,1000})\]\(((?:\\.|[^)\\\s]){1,2000})\)/,
    /__|\|\||[*_~]/,
    /[^\\`[*_~|]+/,
    /[\s\S]/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
)

const unescaped = (text: string) => text.replace(/\\([!-/:-@[-`{-~])/g, '$1')

function piecesOfMarkdown(text: string, signs: Record<string, Style>, styles: readonly Style[] = []) {
  const pieces: Piece[] = []
  const open: { sign: string; at: number }[] = []
  // `matchAll` works on a copy of the pattern, so the call for a label within this loop doesn't
  // move its position.
  for (const [part, block, code, label, link] of text.matchAll(PARTS)) {
    if (block ?? code)
      pieces.push({ text: unescaped((block ?? code)!), styles: [...styles, { mark: 'code' }] })
    else if (label) pieces.push(...piecesOfMarkdown(label, signs, [...styles, { link: unescaped(link!) }]))
    else if (!signs[part]) pieces.push({ text: unescaped(part), styles })
    else {
      const begun = open.findLastIndex(({ sign }) => sign === part)
      if (begun < 0) {
        // Stays as it is written, until another one ends it.
        open.push({ sign: part, at: pieces.length })
        pieces.push({ text: part, styles })
        continue
      }
      const { at } = open[begun]!
      // Signs begun after this one are forgotten and stay as text: `*a _b*` becomes bold "a _b".
      open.length = begun
      // Emptied and not removed, as signs that are still open remember places in this list.
      pieces[at] = { text: '', styles }
      for (let n = at; n < pieces.length; n++)
        pieces[n] = { ...pieces[n]!, styles: [...pieces[n]!.styles, signs[part]] }
    }
  }
  return pieces
}

/** Neighbours that look alike are one: marks work at the edges of words alone. */
function joined(pieces: readonly Piece[]) {
  const runs: { text: string; look: string; marks: Set<Mark | undefined>; link?: string }[] = []
  for (const { text, styles } of pieces) {
    // Emptied signs are passed over, so that they don't part neighbours that look alike.
    if (!text) continue
    const marks = new Set(styles.map(({ mark }) => mark))
    const link = styles.findLast(style => style.link)?.link
    // Code outweighs bold and italic, so code within bold looks the same as code alone.
    const look = [marks.has('code') ? 'code' : [marks.has('bold'), marks.has('italic')], link].join()
    const last = runs.at(-1)
    if (last?.look === look) last.text += text
    else runs.push({ text, look, marks, link })
  }
  return runs
}

/**
 * `_` and `*` count as parts of a word, so a mark isn't set right against another. Nothing at all,
 * as at the start or end of the text, is an edge.
 */
const isWord = (sign = '') => /[\p{L}\p{N}_*]/u.test(sign)

/** A link that the app doesn't take for one stays readable beside its words. */
function linked(words: string, link?: string) {
  if (!link || !/^https?:\/\//i.test(link)) return words
  // These signs could end the link early; `(2)` becomes `%282%29`.
  const address = link.replace(
    /[\s()<>"'`|]/g,
    sign => `%${sign.charCodeAt(0).toString(16).padStart(2, '0')}`,
  )
  return /[[\]]/.test(words) ? `${words} ${address}` : `[${words}](${address})`
}

export function ownMarks(text: string, mode: unknown): string {
  const wanted = String(mode).toLowerCase()
  const signs = SIGNS[wanted]
  // A mode that isn't known leaves the text untouched, its signs included.
  if (!signs && wanted !== 'html') return text
  const runs = joined(signs ? piecesOfMarkdown(text, signs) : piecesOfHtml(text))
  let out = ''
  for (const [n, { text, marks, link }] of runs.entries()) {
    // Code of several lines gets fences on lines of their own, unless the text has such a fence
    // itself and would close it early.
    if (marks.has('code') && text.includes('\n') && !text.includes('```')) {
      out += `${out && !out.endsWith('\n') ? '\n' : ''}\`\`\`\n${text.replace(/\n$/, '')}\n\`\`\``
      if (runs[n + 1] && !runs[n + 1]!.text.startsWith('\n')) out += '\n'
      continue
    }
    // No mark goes over the end of a line, or has a space inside its edges.
    for (const [whole] of text.matchAll(/\s+|\S(?:[^\n]*\S)?/g)) {
      const words = whole.trim()
      // What comes next matters only for the last words of a run. In `<b>Wo</b>rd` an "r" follows,
      // so "Wo" stays without a mark.
      const edge = !isWord(out.at(-1)) && !(text.endsWith(whole) && isWord(runs[n + 1]?.text[0]))
      const code = marks.has('code') && !words.includes('`')
      let marked = words
      if (words && code) marked = `\`${words}\``
      else if (words && (edge || link)) {
        if (marks.has('italic')) marked = `__${marked}__`
        if (marks.has('bold')) marked = `**${marked}**`
      }
      out += words ? linked(marked, link) : whole
    }
  }
  return out
}
