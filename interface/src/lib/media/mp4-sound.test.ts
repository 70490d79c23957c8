/*
 * Checks mp4HasSound on tiny heads built in memory.
 */
import { expect, it } from 'vitest'
import { mp4HasSound } from './mp4-sound'

/** A film's head with handlers of these tracks. */
const film = (...tracks: string[]) =>
  new TextEncoder().encode(
    `\0\0\0\x18ftypmp42${tracks.map(track => `\0\0\0\x20hdlr\0\0\0\0\0\0\0\0${track}`).join('')}`,
  )

// A "hint" track is neither sound nor picture, so it tells as little as no track.
it.each([
  [['vide', 'soun'], true],
  [['vide'], false],
  [['hint'], null],
  [[], null],
])('a film with the tracks %j: %s', (tracks, sound) => expect(mp4HasSound(film(...tracks))).toBe(sound))
