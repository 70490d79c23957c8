import { stripBidi, stripLinkInvisibles } from './safety'

const BASE = 36
const T_MIN = 1
const T_MAX = 26
const SKEW = 38
const DAMP = 700
const FIRST_BIAS = 72
const FIRST_CODE = 128

/** No host is as long, and the time that its encoding takes grows with the square of its length. */
const LABEL_LIMIT = 253

const IDEOGRAPHIC_STOPS = /[\u3002\uFF0E\uFF61]/g
const NOT_ASCII = /[\u0080-\uFFFF]/g

const digit = (value: number) => String.fromCharCode(value < 26 ? value + 97 : value + 22)

function adapt(delta: number, points: number, first: boolean): number {
  let rest = Math.floor(delta / (first ? DAMP : 2))
  rest += Math.floor(rest / points)
  let bias = 0
  while (rest > ((BASE - T_MIN) * T_MAX) / 2) {
    rest = Math.floor(rest / (BASE - T_MIN))
    bias += BASE
  }
  return bias + Math.floor(((BASE - T_MIN + 1) * rest) / (rest + SKEW))
}

/** One label of a host in Punycode (RFC 3492), without its `xn--`. */
export function punycodeEncode(text: string): string {
  const codes = Array.from(text, char => char.codePointAt(0)!)
  const basic = text.replace(NOT_ASCII, '')
  let out = basic && `${basic}-`
  let done = basic.length
  let delta = 0
  let bias = FIRST_BIAS
  let from = FIRST_CODE
  const others = [...new Set(codes.filter(code => code >= FIRST_CODE))].sort((a, b) => a - b)
  for (const next of others) {
    delta += (next - from) * (done + 1)
    for (const code of codes) {
      if (code < next) delta++
      if (code !== next) continue
      let rest = delta
      for (let k = BASE; ; k += BASE) {
        const limit = Math.min(Math.max(k - bias, T_MIN), T_MAX)
        if (rest < limit) break
        out += digit(limit + ((rest - limit) % (BASE - limit)))
        rest = Math.floor((rest - limit) / (BASE - limit))
      }
      out += digit(rest)
      bias = adapt(delta, done + 1, done === basic.length)
      delta = 0
      done++
    }
    delta++
    from = next + 1
  }
  return out
}

export const isAscii = (text: string) => text.search(NOT_ASCII) < 0

/** The form in which hosts are compared, so that look-alike letters show as what they are. */
export function hostToAscii(host: string): string {
  const bare = stripLinkInvisibles(host).trim().replace(IDEOGRAPHIC_STOPS, '.')
  if (bare.startsWith('[')) return bare.toLowerCase()
  const plain = bare.normalize('NFKC').toLowerCase()
  if (isAscii(plain)) return plain
  return plain
    .split('.')
    .map(label => (isAscii(label) || label.length > LABEL_LIMIT ? label : `xn--${punycodeEncode(label)}`))
    .join('.')
}

/** A host as warnings and link cards show it. */
export const displayHost = (host: string) => hostToAscii(stripBidi(host))
