import { type Box, boxAt, soundBoxesIn } from './boxes'
import { blankPlace } from './exif'
import { isPicture } from './image-size'

const HOLDERS = ['moov', 'trak', 'udta', 'meta', 'ilst']
const PLACES = ['©xyz', 'loci']
/** Before the value itself stand its own size, type and language. */
const VALUE_HEAD = 16

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

const bytesOf = async (piece: Blob) => new Uint8Array(await piece.arrayBuffer())

/** Fields with names of their own: one box has the names, another the values under their numbers. */
function blankNamed(bytes: Uint8Array, inside: readonly Box[]): boolean {
  const view = viewOf(bytes)
  const [names, values] = ['keys', 'ilst'].map(type => inside.find(box => box.type === type))
  if (!names || !values) return false
  const isPlace = soundBoxesIn(view, names.start + 8, names.end).map(({ start, end }) =>
    String.fromCharCode(...bytes.subarray(start, end)).includes('location'),
  )
  const places = soundBoxesIn(view, values.start, values.end).filter(
    ({ at }) => isPlace[view.getUint32(at + 4) - 1],
  )
  for (const { start, end } of places) bytes.fill(0x20, start + VALUE_HEAD, end)
  return places.length > 0
}

/** False where the film says nothing of a place. */
function blankIn(bytes: Uint8Array, { type, at, start, end }: Box): boolean {
  if (PLACES.includes(type)) {
    // Empty, some of them would name a place in the Atlantic.
    bytes.set([0x66, 0x72, 0x65, 0x65], at + 4)
    bytes.fill(0, start, end)
    return true
  }
  if (!HOLDERS.includes(type)) return false
  const view = viewOf(bytes)
  // Where films come from decides whether a version stands before what it holds.
  const hasVersion = type === 'meta' && end - start >= 4 && view.getUint32(start) === 0
  const inside = soundBoxesIn(view, hasVersion ? start + 4 : start, end)
  const named = type === 'meta' && blankNamed(bytes, inside)
  return inside.map(box => blankIn(bytes, box)).includes(true) || named
}

function copyOf<File_ extends Blob>(file: File_, parts: BlobPart[]): File_ {
  const copy = file instanceof File ? new File(parts, file.name, file) : new Blob(parts, { type: file.type })
  return copy as Blob as File_
}

/**
 * The film or picture without the place where it was taken, each byte where it was; any other file as it is. Only what
 * a film says of itself is read: it may have gigabytes.
 */
export async function withoutPlace<File_ extends Blob>(file: File_): Promise<File_> {
  if (isPicture(await bytesOf(file.slice(0, 12)))) {
    const bytes = await bytesOf(file)
    return blankPlace(bytes) ? copyOf(file, [bytes]) : file
  }
  for (let at = 0; at < file.size; ) {
    const box = boxAt(viewOf(await bytesOf(file.slice(at, at + 16))), 0, file.size - at)
    if (!box) break
    const end = at + box.end
    if (box.type === 'moov') {
      const bytes = await bytesOf(file.slice(at, end))
      return blankIn(bytes, box) ? copyOf(file, [file.slice(0, at), bytes, file.slice(end)]) : file
    }
    at = end
  }
  return file
}
