import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { freePath, markFromInternet, safeName } from './downloads'

const folder = mkdtempSync(join(tmpdir(), 'velmo-downloads-'))
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  ['a:b*c?.txt', 'a_b_c_.txt'],
  ['..\\secret', '__secret'],
  ['../../etc/passwd', '__.._etc_passwd'],
  ['.bashrc', '_bashrc'],
  ['line\nbreak\0.pdf', 'line_break_.pdf'],
  ['', 'file'],
])('%j is saved as %j', (name, saved) => expect(safeName(name)).toBe(saved))

test('a taken name gets the next free number before its extension', () => {
  for (const name of ['report.pdf', 'report (1).pdf', 'archive.tar.gz', 'notes'])
    writeFileSync(join(folder, name), '')
  const saved = ['report.pdf', 'archive.tar.gz', 'notes', 'new.pdf'].map(name => freePath(folder, name))
  expect(saved).toEqual(
    ['report (2).pdf', 'archive.tar (1).gz', 'notes (1)', 'new.pdf'].map(name => join(folder, name)),
  )
  for (let n = 2; n <= 999; n += 1) writeFileSync(join(folder, `report (${n}).pdf`), '')
  expect(freePath(folder, 'report.pdf')).toBeNull()
})

test('Windows learns that a file came from the internet', async () => {
  const path = join(folder, 'letter.docx')
  await markFromInternet('win32', path)
  expect(readFileSync(`${path}:Zone.Identifier`, 'utf8')).toBe(
    '[ZoneTransfer]\r\nZoneId=3\r\nHostUrl=https://files.velmo.example/\r\n',
  )
  await markFromInternet('win32', join(folder, 'gone', 'letter.docx'))
})
