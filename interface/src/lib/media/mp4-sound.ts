const textAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))

/** Whether an MP4 has a sound track; null when it doesn't say. */
export function mp4HasSound(bytes: Uint8Array): boolean | null {
  let films = false
  for (let at = 4; at + 16 <= bytes.length; at++) {
    // Its fourth letter first: a film has millions of bytes.
    if (bytes[at + 3] !== 0x72 || textAt(bytes, at) !== 'hdlr') continue
    const track = textAt(bytes, at + 12)
    if (track === 'soun') return true
    films ||= track === 'vide'
  }
  return films ? false : null
}
