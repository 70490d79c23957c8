// What a file is, by its first bytes: the sender's word decides only between what they allow.
type Kind = { mime: string[]; ext: string }

/**
 * Latin-1 turns each byte into one character, so bytes above 127 compare as well. Past the end the
 * text is just shorter and matches no signature.
 */
const text = (bytes: Buffer, start: number, end: number) => bytes.toString('latin1', start, end)

function kindOf(bytes: Buffer): Kind | null {
  if (bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff) return { mime: ['image/jpeg'], ext: 'jpg' }
  if (text(bytes, 0, 8) === '\x89PNG\r\n\x1a\n') return { mime: ['image/png'], ext: 'png' }
  if (/^GIF8[79]a/.test(text(bytes, 0, 6))) return { mime: ['image/gif'], ext: 'gif' }
  if (text(bytes, 0, 4) === 'RIFF') {
    if (text(bytes, 8, 12) === 'WEBP') return { mime: ['image/webp'], ext: 'webp' }
    if (text(bytes, 8, 12) === 'WAVE') return { mime: ['audio/wav', 'audio/x-wav'], ext: 'wav' }
  }
  // The four letters after 'ftyp' name the brand; one not listed here counts as mp4, with video
  // first.
  if (text(bytes, 4, 8) === 'ftyp') {
    const brand = text(bytes, 8, 12)
    if (/^(heic|heix|mif1|msf1|hevc)$/.test(brand)) return { mime: ['image/heic', 'image/heif'], ext: 'heic' }
    if (brand === 'avif') return { mime: ['image/avif'], ext: 'avif' }
    if (brand === 'qt  ') return { mime: ['video/quicktime'], ext: 'mov' }
    const audio = ['audio/mp4', 'audio/x-m4a', 'audio/m4a', 'audio/aac', 'audio/3gpp']
    return { mime: brand === 'M4A ' ? audio : ['video/mp4', ...audio], ext: 'mp4' }
  }
  if (bytes.subarray(0, 4).equals(Buffer.from([0x1a, 0x45, 0xdf, 0xa3]))) {
    return { mime: ['video/webm', 'audio/webm'], ext: 'webm' }
  }
  if (text(bytes, 0, 4) === 'OggS') return { mime: ['audio/ogg'], ext: 'ogg' }
  // Without an ID3 tag, eleven set bits open a frame: 0xfb & 0xe0 is 0xe0.
  const mp3 = text(bytes, 0, 3) === 'ID3' || (bytes[0] === 0xff && (bytes[1]! & 0xe0) === 0xe0)
  if (mp3) return { mime: ['audio/mpeg', 'audio/mp3', 'audio/aac'], ext: 'mp3' }
  return null
}

/**
 * The declared type wins only if the bytes allow it. For WebM bytes 'audio/webm;codecs=opus' gives
 * audio/webm, while 'text/html' gives the first of the list, video/webm. Unknown bytes become a
 * plain binary whatever was declared.
 */
export function fileType(bytes: Buffer, declared = ''): { mime: string; ext: string } {
  const kind = kindOf(bytes)
  if (!kind) return { mime: 'application/octet-stream', ext: 'bin' }
  const plain = declared.split(';')[0]!.trim().toLowerCase()
  return { mime: kind.mime.includes(plain) ? plain : kind.mime[0]!, ext: kind.ext }
}
