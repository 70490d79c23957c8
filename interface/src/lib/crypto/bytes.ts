export const toHex = (bytes: Uint8Array) =>
  Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')

/** Takes a `data:` address as well; line breaks and padding don't matter. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const letters = text.replace(/^data:[^,]*,/, '').replace(/[^A-Za-z0-9+/]/g, '')
  // A last letter on its own holds no whole byte.
  const raw = atob(letters.length % 4 === 1 ? letters.slice(0, -1) : letters)
  const bytes = new Uint8Array(raw.length)
  for (let at = 0; at < raw.length; at++) bytes[at] = raw.charCodeAt(at)
  return bytes
}

const PIECE = 0x8000

export function bytesToBase64(bytes: Uint8Array): string {
  let raw = ''
  // A call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += PIECE)
    raw += String.fromCharCode(...bytes.subarray(at, at + PIECE))
  return btoa(raw)
}
