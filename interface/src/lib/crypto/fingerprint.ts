/**
 * What goes into the hashes that two devices must agree on. Another text, or another order of the emoji,
 * and nobody reads or trusts what an older version sent.
 */
export const LABELS = {
  secretRoot: 'velmo-secret-root-v1',
  initiatorToAcceptor: 'chain-i2a',
  acceptorToInitiator: 'chain-a2i',
  secretFingerprint: 'velmo-secret-fp-v1',
  callFingerprint: 'velmo-call-fingerprint-v1',
  callSafety: 'velmo-call-safety-v1',
} as const

/** Told apart at a glance and easy to name aloud in any language. */
const EMOJI = [
  ...['🐶', '🐱', '🦊', '🐻', '🐼', '🦁', '🐸', '🐵'],
  ...['🐔', '🐧', '🦉', '🐺', '🦄', '🐝', '🦋', '🐌'],
  ...['🐢', '🐙', '🐬', '🐳', '🐘', '🦒', '🌵', '🌲'],
  ...['🍁', '🌻', '🍄', '🌙', '⭐', '🌈', '🔥', '🌊'],
  ...['🍎', '🍋', '🍇', '🍓', '🍒', '🍍', '🥕', '🌽'],
  ...['🍞', '🧀', '🍕', '🍩', '🎂', '🍭', '⚽', '🏀'],
  ...['🎸', '🎺', '🥁', '🎲', '🚗', '🚲', '🚀', '⛵'],
  ...['⚓', '🔑', '🔔', '💎', '🎁', '📌', '🧲', '👑'],
]

/** The first `count` bytes of a hash, as people compare them. */
export const emojiOf = (hash: Uint8Array, count: number) =>
  Array.from(hash.subarray(0, count), byte => EMOJI[byte & 63]!)
