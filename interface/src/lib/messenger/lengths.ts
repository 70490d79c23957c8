/** The longest names that the server takes or keeps whole, in JavaScript's units. */
export const LONGEST = {
  person: 48,
  /** Of a group or channel. */
  conversation: 48,
  folder: 32,
  stickerPack: 64,
}
