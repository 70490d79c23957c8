export type Fields = Record<string, unknown>

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The value of a JSON text, or nothing. */
export function readJson(text: unknown): unknown {
  try {
    return JSON.parse(String(text))
  } catch {
    return undefined
  }
}

export function readRecord(text: unknown): Fields {
  const value = readJson(text)
  return isRecord(value) ? value : {}
}

/** The pairs of a query or of an address's fragment. A piece that can't be decoded is left out. */
export function parseQuery(text: string): Record<string, string> {
  const pairs: [string, string][] = []
  for (const piece of text.replace(/^[#?]/, '').split('&')) {
    if (!piece) continue
    const [name = '', ...value] = piece.split('=')
    try {
      pairs.push([decodeURIComponent(name), decodeURIComponent(value.join('=').replace(/\+/g, ' '))])
    } catch {}
  }
  return Object.fromEntries(pairs)
}

const JSON_FIELDS = ['user', 'receiver', 'chat']
const NUMBERS = ['auth_date', 'can_send_after']

/** What the launch data say, unchecked: only a bot's own program can tell whether they are signed. */
export function readInitData(text: string): Fields {
  const read = (name: string, value: string) => {
    if (NUMBERS.includes(name)) return Number.parseInt(value, 10) || 0
    return JSON_FIELDS.includes(name) ? (readJson(value) ?? value) : value
  }
  return Object.fromEntries(
    Object.entries(parseQuery(text)).map(([name, value]) => [name, read(name, value)]),
  )
}

export function isAtLeast(version: string, wanted: string): boolean {
  const [ours, theirs] = [version, wanted].map(text => String(text).split('.'))
  for (let at = 0; at < Math.max(ours!.length, theirs!.length); at++) {
    const [here, there] = [ours, theirs].map(parts => Number.parseInt(parts![at] ?? '0', 10) || 0)
    if (here !== there) return here! > there!
  }
  return true
}
