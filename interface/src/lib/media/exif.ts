// What a camera writes into its pictures: a list of fields, of which some lead to further lists.

const ORIENTATION = 0x0112
const PLACE = 0x8825

/** Of one value, by the number of its type. */
const BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]

type Field = { tag: number; at: number }

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

/** Places count from `start`, where the Exif says in which order its bytes stand. */
function open(bytes: Uint8Array, start: number) {
  const view = viewOf(bytes)
  const little = bytes[start] === 0x49
  const short = (at: number) => (at + 2 <= bytes.length ? view.getUint16(at, little) : 0)
  const long = (at: number) => (at + 4 <= bytes.length ? view.getUint32(at, little) : 0)
  function fieldsAt(at: number): Field[] {
    const count = Math.min(short(at), Math.floor((bytes.length - at) / 12))
    return Array.from({ length: count }, (_, n) => ({ tag: short(at + 2 + 12 * n), at: at + 2 + 12 * n }))
  }
  return { short, long, fieldsAt, first: fieldsAt(start + long(start + 4)) }
}

/** The picture is to be turned by a quarter before it is shown. */
export function isSideways(bytes: Uint8Array, start: number): boolean {
  const { short, first } = open(bytes, start)
  const field = first.find(({ tag }) => tag === ORIENTATION)
  return field !== undefined && short(field.at + 8) >= 5 && short(field.at + 8) <= 8
}

function blankAt(bytes: Uint8Array, start: number): boolean {
  const { short, long, fieldsAt, first } = open(bytes, start)
  const place = first.find(({ tag }) => tag === PLACE)
  if (!place) return false
  const list = start + long(place.at + 8)
  const fields = fieldsAt(list)
  for (const { at } of fields) {
    const size = (BYTES[short(at + 2)] ?? 0) * long(at + 4)
    const value = start + long(at + 8)
    if (size > 4) bytes.fill(0, value, value + size)
  }
  bytes.fill(0, list, list + 2 + 12 * fields.length)
  return fields.length > 0
}

const STARTS = [
  [0x4d, 0x4d, 0, 0x2a, 0, 0, 0, 8],
  [0x49, 0x49, 0x2a, 0, 8, 0, 0, 0],
]

/** Takes the place out of a picture of any kind; false where there is none. */
export function blankPlace(bytes: Uint8Array): boolean {
  let found = false
  for (const start of STARTS)
    for (let at = bytes.indexOf(start[0]!); at >= 0; at = bytes.indexOf(start[0]!, at + 1))
      if (start.every((byte, n) => bytes[at + n] === byte)) found = blankAt(bytes, at) || found
  return found
}
