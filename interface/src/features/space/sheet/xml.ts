const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Signs that may not stand in XML at all are left out. */
export const escapeXml = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for.
  text.replace(/[&<>"\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]/g, sign => ESCAPES[sign] ?? '')

const HEX_SIGN = /_x([\dA-F]{4})_/gi

/** Workbooks write signs that XML can't hold as "_x000D_", and so must write such texts themselves otherwise. */
export const escapeText = (text: string): string => escapeXml(text.replace(/_(?=x[\dA-F]{4}_)/gi, '_x005F_'))

export const readSigns = (text: string): string =>
  text.replace(HEX_SIGN, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))

function unescapeXml(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|(\w{1,4}));/gi, (whole, decimal, hex, name) => {
    if (name) return ENTITIES[name] ?? whole
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
}

const patterns = new Map<string, RegExp>()

/** An attribute's value in the inside of a tag. */
export function attribute(tag: string, name: string): string | undefined {
  let pattern = patterns.get(name)
  if (!pattern) {
    pattern = new RegExp(`\\s${name}="([^"]*)"`)
    patterns.set(name, pattern)
  }
  const value = pattern.exec(tag)?.[1]
  return value && unescapeXml(value)
}

type XmlReader = {
  /** Answering false ends the reading. */
  open(name: string, tag: string): unknown
  close?(name: string): void
  text?(text: string): void
}

/** A ">" may stand within an attribute. */
function tagEnd(xml: string, start: number): number {
  for (let at = start; at < xml.length; at++) {
    const sign = xml[at]
    if (sign === '>') return at
    if (sign !== '"') continue
    at = xml.indexOf('"', at + 1)
    if (at < 0) return -1
  }
  return -1
}

/** What holds "<" without being a tag. */
const BLOCKS = [
  { open: '<!--', close: '-->', isText: false },
  { open: '<![CDATA[', close: ']]>', isText: true },
]

/** Names the elements without their prefix, in one pass, however broken the text is. */
export function readXml(xml: string, reader: XmlReader): void {
  let at = 0
  while (at < xml.length) {
    const start = xml.indexOf('<', at)
    if (start < 0) return
    if (start > at) reader.text?.(unescapeXml(xml.slice(at, start)))
    const block = BLOCKS.find(({ open }) => xml.startsWith(open, start))
    if (block) {
      const end = xml.indexOf(block.close, start + block.open.length)
      if (end < 0) return
      if (block.isText) reader.text?.(xml.slice(start + block.open.length, end))
      at = end + block.close.length
      continue
    }
    const end = tagEnd(xml, start)
    if (end < 0) return
    at = end + 1
    const closing = xml[start + 1] === '/'
    const tag = xml.slice(start + (closing ? 2 : 1), xml[end - 1] === '/' ? end - 1 : end)
    const name = /^(?:[\w.-]*:)?([\w.-]*)/.exec(tag)![1]!
    if (!closing && reader.open(name, tag) === false) return
    if (closing || xml[end - 1] === '/') reader.close?.(name)
  }
}
