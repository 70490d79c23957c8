import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { freePath, loadPressed, markFromInternet, safeName } from './downloads'
import { standIn } from './host/electron'
import { followPage, openShell, standInWindow } from './test-shell'
import { createWindow } from './window'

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

test.each([
  ['.pdf', '.pdf'],
  ['. Part two, as it was told to me by somebody who had been there', ''],
])('a name too long for the disk is cut before its extension (%s)', (end, extension) => {
  const name = basename(freePath(folder, `a${'🎈'.repeat(110)}${end}`)!)
  expect([name.length < 200, name.endsWith(extension)]).toEqual([true, true])
  expect(decodeURIComponent(encodeURIComponent(name))).toBe(name)
})

test('a download that finds no folder, or may not use it, is told as failed and stops nothing else', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const shell = openShell('darwin')
  createWindow(shell)
  onTestFinished(() => standInWindow(shell).destroy())
  const { sent, webContents } = followPage(shell)
  vi.spyOn(webContents, 'downloadURL').mockResolvedValue()
  vi.spyOn(standIn.app, 'getPath').mockImplementation(() => {
    throw new Error("Failed to get 'downloads' path")
  })
  const address = 'https://files.velmo.example/f/song'
  for (const half of ['link', 'request'] as const) loadPressed(shell, half, address)
  const event = { preventDefault: vi.fn() }
  const item = { getURL: () => address, getFilename: () => 'song.mp3' }
  webContents.session.emit('will-download', event, item, webContents)
  expect(event.preventDefault).toHaveBeenCalled()
  expect(sent().at(-1)).toEqual(['velmo:download', { name: 'song.mp3', state: 'failed' }])
})

test('Windows learns that a file came from the internet', async () => {
  const path = join(folder, 'letter.docx')
  await markFromInternet('win32', path)
  expect(readFileSync(`${path}:Zone.Identifier`, 'utf8')).toBe(
    '[ZoneTransfer]\r\nZoneId=3\r\nHostUrl=https://files.velmo.example/\r\n',
  )
  await markFromInternet('win32', join(folder, 'gone', 'letter.docx'))
})
