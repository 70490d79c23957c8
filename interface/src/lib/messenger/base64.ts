/** Takes a `data:` address as well; line breaks and padding don't matter. */
export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const letters = text.slice(text.indexOf(',') + 1).replace(/[^A-Za-z0-9+/]/g, '')
  // A last letter on its own holds no whole byte.
  const raw = atob(letters.length % 4 === 1 ? letters.slice(0, -1) : letters)
  const bytes = new Uint8Array(raw.length)
  for (let at = 0; at < raw.length; at++) bytes[at] = raw.charCodeAt(at)
  return bytes
}
