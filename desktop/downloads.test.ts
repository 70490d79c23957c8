import { EventEmitter } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { freePath, loadPressed, markFromInternet, safeName } from './downloads'
import { standIn } from './host/electron'
import { options } from './host/options'
import { followPage, openShell, standInWindow } from './test-shell'
import { createWindow } from './window'

// Only this one: a spied stream would never open, for the test files after this one too.
vi.mock('node:fs', async original => {
  const fs = await original<typeof import('node:fs')>()
  return { ...fs, renameSync: vi.fn(fs.renameSync) }
})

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

// The host's one session tells the shell that it met first.
const shell = openShell('win32')

function openPage() {
  createWindow(shell)
  onTestFinished(() => standInWindow(shell).destroy())
  const { sent, webContents } = followPage(shell)
  return { webContents, told: () => sent().map(([, event]) => event) }
}

function pressLink(name: string): string {
  const address = `https://files.velmo.example/f/${name}`
  for (const half of ['link', 'request'] as const) loadPressed(shell, half, address)
  return address
}

/** A pressed link whose file the host begins to load. */
function startDownload(name: string) {
  const { webContents, told } = openPage()
  vi.spyOn(webContents, 'downloadURL').mockResolvedValue()
  const address = pressLink(name)
  const event = { preventDefault: vi.fn() }
  const item = Object.assign(new EventEmitter(), {
    getURL: () => address,
    getFilename: () => name,
    getTotalBytes: () => 4,
    setSavePath: (path: string) => writeFileSync(path, 'song'),
  })
  webContents.session.emit('will-download', event, item, webContents)
  return { event, item, told }
}

test('a download that finds no folder, or may not use it, is told as failed and stops nothing else', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(standIn.app, 'getPath').mockImplementationOnce(() => {
    throw new Error("Failed to get 'downloads' path")
  })
  const { event, told } = startDownload('song.mp3')
  expect(event.preventDefault).toHaveBeenCalled()
  expect(told()).toEqual([{ name: 'song.mp3', state: 'failed' }])
})

test('a whole file that a virus scanner still reads gets its name a moment later', async () => {
  vi.spyOn(standIn.app, 'getPath').mockReturnValue(folder)
  const { item, told } = startDownload('song.mp3')
  vi.mocked(renameSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('resource busy or locked'), { code: 'EBUSY' })
  })
  item.emit('done', {}, 'completed')
  const path = join(folder, 'song.mp3')
  await vi.waitFor(
    () => expect(told()).toContainEqual({ name: 'song.mp3', state: 'completed', path }),
    10_000,
  )
  expect(readFileSync(path, 'utf8')).toBe('song')
})

test('a file that the service no longer has is told as failed, and its error is not kept as the file', async () => {
  const server = createServer((_, response) => response.writeHead(404).end('Not found'))
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.close()
    options.hosts = undefined
  })
  options.hosts = { 'files.velmo.example': `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
  vi.spyOn(standIn.app, 'getPath').mockReturnValue(folder)
  const { told } = openPage()
  pressLink('gone.pdf')
  await vi.waitFor(() => expect(told()).toContainEqual({ name: 'gone.pdf', state: 'failed' }), 10_000)
  expect(readdirSync(folder).filter(name => name.startsWith('gone'))).toEqual([])
})

test('Windows learns that a file came from the internet', async () => {
  const path = join(folder, 'letter.docx')
  await markFromInternet('win32', path)
  expect(readFileSync(`${path}:Zone.Identifier`, 'utf8')).toBe(
    '[ZoneTransfer]\r\nZoneId=3\r\nHostUrl=https://files.velmo.example/\r\n',
  )
  await markFromInternet('win32', join(folder, 'gone', 'letter.docx'))
})
