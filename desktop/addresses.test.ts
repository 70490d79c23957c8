/*
 * Pins down which addresses from outside are accepted, by running tables of good and near-miss
 * text through the pure checks in `addresses`. Every path that `deepLinkPath` yields also goes
 * through `isAppPath`, so the two patterns can't drift apart unnoticed.
 */
import { expect, test } from 'vitest'
import { deepLinkPath, isAppPath, isFilesUrl, isOurs, isWebUrl } from './addresses'

const POST = '0a1b2c3d-1111-2222-3333-444455556666'

// A post id survives only under `c`; under `u` it is matched and then dropped. Ids take up to 32
// characters and tokens 20 to 40, so the lengths 33, 19 and 41 fall just outside.
test.each([
  ['velmo://u/abc_1', '/u/abc_1'],
  ['velmo://u/abc_1/', '/u/abc_1'],
  [`velmo://u/abc_1/${POST}`, '/u/abc_1'],
  ['velmo://c/news', '/c/news'],
  [`velmo://c/news/${POST}/`, `/c/news/${POST}`],
  [`velmo://j/${'x'.repeat(20)}`, `/j/${'x'.repeat(20)}`],
  [`velmo://j/${'x'.repeat(19)}`, null],
  [`velmo://j/${'x'.repeat(41)}`, null],
  [`velmo://u/${'x'.repeat(33)}`, null],
  [`velmo://c/news/${POST.toUpperCase()}`, null],
  ['VELMO://u/abc', null],
  ['velmo://u/abc?x=1', null],
  ['velmo://u/abc//', null],
  ['velmo://u/abc\n', null],
  ['velmo://g/chess', null],
  [undefined, null],
])('the link %s opens %s', (link, path) => {
  expect(deepLinkPath(link)).toBe(path)
  // What the shell sends must pass the page's own test.
  if (path) expect(isAppPath(path)).toBe(true)
})

test.each(['/', '/u/abc/', '/settings', '/u/abc?x', `/j/${'x'.repeat(41)}`, '//evil.example/u/abc'])(
  'the page opens no %s from outside',
  path => expect(isAppPath(path)).toBe(false),
)

test.each([
  ['app://velmo', true],
  ['app://velmo/chat/42', true],
  ['app://velmox/', false],
  ['app://velmo.evil.example/', false],
  ['app://velmo:80/', false],
  ['https://velmo/', false],
  ['about:srcdoc', false],
  [undefined, false],
])('%s is the interface: %s', (address, ours) => expect(isOurs(address)).toBe(ours))

// The two answers differ on purpose: a look-alike host or a path outside `/f/` is still a web
// address, whereas `httpx:` and `file:` are neither.
test.each([
  ['https://files.velmo.example/f/1', true, true],
  ['http://files.velmo.example/f/1', false, true],
  ['https://files.velmo.example/g/1', false, true],
  ['https://files.velmo.example.evil.example/f/1', false, true],
  ['httpx://files.velmo.example/f/1', false, false],
  ['file:///etc/passwd', false, false],
])('%s is a file link: %s, a web address: %s', (address, file, web) =>
  expect([isFilesUrl(address), isWebUrl(address)]).toEqual([file, web]),
)
