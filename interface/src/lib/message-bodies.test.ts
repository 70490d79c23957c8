/*
 * Checks which message texts count as a shared place or a game link, and what is read from them;
 * null means that the text is no such link.
 */
import { expect, it } from 'vitest'
import { parseGameLink } from './links/game-link'
import { parseLocation } from './location'

// The pin and the link must be the whole message, apart from blanks around them. Whole degrees and
// a latitude of 86 are refused.
it.each([
  ['📍 https://velmo.example/l/55.750000,37.616667', { lat: 55.75, lng: 37.616667 }],
  ['\n 📍 https://velmo.example/l/-55.7,-179.9999999 ', { lat: -55.7, lng: -179.9999999 }],
  ['📍 https://velmo.example/l/86.000000,37.616667', null],
  ['📍 https://velmo.example/l/55,37', null],
  ['📍 https://velmo.example/l/55.75,37.61 here', null],
  ['📍 https://evil.example/l/55.75,37.61', null],
  ['https://velmo.example/l/55.75,37.61', null],
])('the place in %s', (body, place) => expect(parseLocation(body)).toEqual(place))

// Words may stand around a game link. The game's name is lowercased while the id keeps its case,
// and a text of 300 characters is still read, one of 301 not.
it.each([
  ['Up for it? https://app.velmo.example/g/Chess?id=Abc-123.', { game: 'chess', id: 'Abc-123' }],
  ['app.velmo.example/g/pong?s=120', { game: 'pong', score: 120 }],
  ['app.velmo.example/g/pong?s=123456', null],
  ['app.velmo.example/g/pong?id=abcdef', null],
  ['app.velmo.example/g/chess?id=abcde', null],
  ['app.velmo.example/g/chess?id=abcdef&x=1', null],
  ['appxvelmo.example/g/chess?id=abcdef', null],
  ['app.velmo.example/g/chess?id=abcdef'.padStart(300), { game: 'chess', id: 'abcdef' }],
  ['app.velmo.example/g/chess?id=abcdef'.padStart(301), null],
])('the game in %s', (body, game) => expect(parseGameLink(body)).toEqual(game))
