/**
 * Reads the marks of a text into a tree of plain, bold, italic and link nodes. `parse` goes from
 * left to right, tries a mark at each sign and reads the content of a found mark by the same
 * rules, with its end as the limit. All positions count from the start of the whole text, in
 * nested nodes too. The searches for closing signs are remembered between calls, which keeps long
 * texts with many unclosed signs fast, and finished trees are cached by their text.
 */
export type TextRange = { start: number; end: number }

type TextNode = { kind: 'text'; text: string; start: number }

type MarkedNode = TextRange & { children: MarkNode[] } & (
    | { kind: 'bold'; open: '**'; close: '**' }
    | { kind: 'italic'; open: '_'; close: '_' }
    | { kind: 'link'; url: string; label: TextRange }
  )

export type MarkNode = TextNode | MarkedNode

const MOST_CACHED = 400
const MARK_SIGN = /[*_[]/
const WORD = '_A-Za-z0-9\\u00C0-\\u024F\\u0370-\\u052F\\u0590-\\u08FF\\u3040-\\u9FFF\\uAC00-\\uD7AF'
const WORD_SIGN = new RegExp(`[${WORD}]`)
/**
 * The closing sign mustn't be followed by a letter, digit or underscore, so "_a_b" stays plain.
 * The `g` flag is what makes `exec` start at `lastIndex`.
 */
const ITALIC_END = new RegExp(`_(?![${WORD}])`, 'g')
const LINK_END = /\]\(([^()\s]+)\)/y

/** Asked with rising positions, it reads the text once, however often it is asked. */
function nextOf(find: (from: number) => number): (from: number) => number {
  let found = -1
  return from => {
    if (found < from) {
      found = find(from)
      // Infinity stops any further search, and as an end it lies beyond every limit, so the mark
      // is refused.
      if (found < 0) found = Number.POSITIVE_INFINITY
    }
    return found
  }
}

function parse(text: string): MarkNode[] {
  const nextLine = nextOf(from => text.indexOf('\n', from))
  const nextBracket = nextOf(from => text.indexOf(']', from))
  const nextStars = nextOf(from => text.indexOf('**', from))
  const nextItalicEnd = nextOf(from => {
    ITALIC_END.lastIndex = from
    return ITALIC_END.exec(text)?.index ?? -1
  })
  let readBracket = -1
  let url: string | undefined

  /** The target of a link whose label ends there. Many labels may end at one bracket. */
  function targetAfter(bracket: number): string | undefined {
    if (readBracket !== bracket) {
      // The pattern is sticky: it matches exactly at the bracket or not at all.
      LINK_END.lastIndex = readBracket = bracket
      url = LINK_END.exec(text)?.[1]
    }
    return url
  }

  function linkAt(start: number, limit: number): MarkedNode | null {
    const bracket = nextBracket(start)
    // An empty label is no link, nor is one that runs over a line break.
    if (bracket === start + 1 || bracket > nextLine(start)) return null
    const target = targetAfter(bracket)
    if (!target) return null
    // The three are "](" and ")": in "[a](b)" the bracket is at 2 and the target has one letter,
    // so the end is 6.
    const end = bracket + target.length + 3
    if (end > limit) return null
    const label = { start: start + 1, end: bracket }
    return { kind: 'link', start, end, url: target, label, children: parseRange(label) }
  }

  const isContent = (start: number, end: number) => end < nextLine(start) && !/\s/.test(text[start]!)

  function boldAt(start: number, limit: number): MarkedNode | null {
    if (text[start + 1] !== '*' || text[start + 2] === '*') return null
    // Searching from `start + 3` leaves at least one character of content: "**a**" has its content
    // from 2 to 3 and ends at 5.
    const content = { start: start + 2, end: nextStars(start + 3) }
    const end = content.end + 2
    if (end > limit || !isContent(content.start, content.end)) return null
    return { kind: 'bold', start, end, open: '**', close: '**', children: parseRange(content) }
  }

  function italicAt(start: number, limit: number): MarkedNode | null {
    // Underscores inside words, as in snake_case, open nothing.
    if (text[start + 1] === '_' || WORD_SIGN.test(text[start - 1] ?? '')) return null
    const content = { start: start + 1, end: nextItalicEnd(start + 2) }
    const end = content.end + 1
    if (end > limit || !isContent(content.start, content.end)) return null
    return { kind: 'italic', start, end, open: '_', close: '_', children: parseRange(content) }
  }

  function markAt(start: number, limit: number): MarkedNode | null {
    if (text[start] === '[') return linkAt(start, limit)
    if (text[start] === '*') return boldAt(start, limit)
    return text[start] === '_' ? italicAt(start, limit) : null
  }

  function parseRange({ start, end }: TextRange): MarkNode[] {
    const nodes: MarkNode[] = []
    // Where the text not yet put into a node begins; it is closed before each mark and at the end.
    let plain = start
    const closePlain = (at: number) => {
      if (plain < at) nodes.push({ kind: 'text', text: text.slice(plain, at), start: plain })
    }
    let at = start
    while (at < end) {
      const node = markAt(at, end)
      if (node) {
        closePlain(at)
        nodes.push(node)
        at = plain = node.end
      } else {
        const stars = text[at] === '*'
        at++
        // Of three stars the last two open nothing either.
        while (stars && at < end && text[at] === '*') at++
      }
    }
    closePlain(end)
    return nodes
  }

  return parseRange({ start: 0, end: text.length })
}

const parsed = new Map<string, MarkNode[]>()

export function markNodes(text: string): MarkNode[] {
  // Also gives an empty text one node, where `parse` would give none.
  if (!MARK_SIGN.test(text)) return [{ kind: 'text', text, start: 0 }]
  const known = parsed.get(text)
  // The same array goes to everyone who asks for this text, so callers mustn't change it.
  if (known) return known
  if (parsed.size > MOST_CACHED) parsed.clear()
  const nodes = parse(text)
  parsed.set(text, nodes)
  return nodes
}
