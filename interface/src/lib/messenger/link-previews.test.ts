/*
 * Pins down which links may be shown to the preview service and which player addresses are built
 * from links. What `embedFor` builds must also get through `safeEmbed`, which refuses addresses of
 * another shape or host.
 */
import { expect, it } from 'vitest'
import { previewable } from './link-previews'
import { embedFor, safeEmbed } from './players'

// Secret words count only between separators: `keyboard` and `monkey` pass though they contain
// `key`, while `X.Sig` and `invite-code` are caught at the dot and the hyphen.
it.each([
  ['https://news.example/a?keyboard=1&monkey=2#top', true],
  ['news.example/a', true],
  ['https://velmo.example/about', true],
  ['https://news.example/?access_token=1', false],
  ['https://news.example/?X.Sig=1', false],
  ['https://news.example/?invite-code=1', false],
  ['https://news.example/#auth=1', false],
  ['https://me@news.example/', false],
  ['https://www.velmo.example/J/abc', false],
  ['velmo.example/sb', false],
  ['https://app.velmo.example/', false],
  ['https://', false],
])('shows %s to the preview service: %s', (link, allowed) => {
  expect(previewable(link)).toBe(allowed)
})

const VIDEO = 'https://www.video.example/embed/'
const MUSIC = 'https://music.example/iframe/'

// An id of eleven characters plays, one of ten doesn't. For a track inside an album the two
// numbers change places: album 12, track 34 becomes `track/34/12`.
it.each([
  ['https://vi.example/abcdefghi-_?t=5', `${VIDEO}abcdefghi-_`],
  ['https://vi.example/abcdefghij', undefined],
  ['http://www.video.example/watch?v=abcdefghijk&list=x', `${VIDEO}abcdefghijk`],
  ['https://m.video.example/shorts/abcdefghijk/', `${VIDEO}abcdefghijk`],
  ['https://video.example.evil.example/watch?v=abcdefghijk', undefined],
  ['https://music.example.org/album/12/track/34?x', `${MUSIC}track/34/12`],
  ['https://music.example/album/12', `${MUSIC}album/12`],
  ['https://music.example/album/12x', undefined],
  ['https://music.example/users/a.b/playlists/3/', `${MUSIC}playlist/a.b/3`],
  ['ftp://vi.example/abcdefghijk', undefined],
  ['abcdefghijk', undefined],
])('plays %s in %s', (link, player) => {
  expect(embedFor(link)).toBe(player)
  // Spaces around the address are dropped; without a player `undefined` goes in and comes out.
  expect(safeEmbed(player && ` ${player} `)).toBe(player)
})

it.each([
  `${VIDEO}abcdefghijk?autoplay=1`,
  `${VIDEO}../x`,
  `${MUSIC}album/1/2`,
  `${MUSIC}track/1`,
  `${MUSIC}album/1#x`,
  'https://evil.example/embed/abcdefghijk',
  'javascript:alert(1)',
])('refuses %s as a player', address => {
  expect(safeEmbed(address)).toBeUndefined()
})
