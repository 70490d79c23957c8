import { execFile } from 'node:child_process'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { promisify } from 'node:util'
import type { DownloadItem, Session } from 'electron'
import type { DownloadEvent } from '@/lib/desktop/bridge'
import { passedSince } from '@/lib/timers'
import { filesHost } from './addresses'
import { onceFree } from './once-free'
import { liveWindow, logFailure, type Shell, sendToPage } from './shell'

const PROGRESS_EVERY_MS = 250
const RESUME_LIMIT = 3
const RESUME_STEP_MS = 2000
const MOST_NUMBERED = 999
/** With a number, `.part` and the folder it still fits into the 260 characters that Windows takes. */
const LONGEST_STEM = 150
const MARK_LIMIT_MS = 5000

/** What can run or carry macros is only shown in the file manager. */
const OPEN_RIGHT_AWAY = new Set(
  [
    'pdf txt md docx odt xlsx ods pptx odp pages numbers key epub',
    'jpg jpeg png gif webp heic bmp tif tiff',
    'mp3 m4a aac wav ogg opus flac mp4 m4v mov webm mkv avi',
  ].flatMap(kind => kind.split(' ')),
)

/** The page may reveal these in the file manager, and nothing else. */
const downloadedPaths = new Set<string>()

/** Paths given out to downloads that still run: none of these files exists yet. */
const takenPaths = new Set<string>()

const pathKey = (path: string) => path.toLowerCase()

export function safeName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them in a name
  return basename(name.replace(/[\\/:*?"<>|\u0000-\u001f]/g, '_')).replace(/^\.+/, '_') || 'file'
}

/** Null when the name and all its numbered forms are taken. */
export function freePath(folder: string, name: string): string | null {
  const clean = safeName(name)
  // A title can have a dot far before its end.
  const [extension = ''] = /(?<=.)\.[^.]{0,20}$/.exec(clean) ?? []
  const whole = basename(clean, extension)
  // An emoji is two units, and no half of one is a name.
  const stem = whole.slice(0, LONGEST_STEM).replace(/[\ud800-\udbff]$/, '') || 'file'
  for (let n = 0; n <= MOST_NUMBERED; n += 1) {
    const path = join(folder, n === 0 ? stem + extension : `${stem} (${n})${extension}`)
    if (!takenPaths.has(pathKey(path)) && !existsSync(path)) return path
  }
  return null
}

/** So that office programs open the file protected and the system asks before it runs a program. */
export async function markFromInternet(platform: NodeJS.Platform, path: string) {
  try {
    if (platform === 'win32') {
      const zone = ['[ZoneTransfer]', 'ZoneId=3', `HostUrl=https://${filesHost}/`, '']
      await writeFile(`${path}:Zone.Identifier`, zone.join('\r\n'))
    } else if (platform === 'darwin') {
      const time = Math.floor(Date.now() / 1000).toString(16)
      const quarantine = ['-w', 'com.apple.quarantine', `0081;${time};Velmo;`, path]
      await promisify(execFile)('/usr/bin/xattr', quarantine, { timeout: MARK_LIMIT_MS })
    }
  } catch {
    // A volume without such marks keeps the file unmarked.
  }
}

/** Told by the page's script and asked for by the host: either may come first. */
const MEET_WITHIN_MS = 5000
const MOST_WAITING = 20
type Half = 'link' | 'request'
let waiting: { half: Half; address: string; at: number }[] = []

/** Their downloads are the shell's own; the host asks about all others where to save them. */
const pressed = new Set<string>()

/** Loads a file once a link of the page itself leads there: the page of a bot could have any file saved and opened. */
export function loadPressed(shell: Shell, half: Half, address: string) {
  waiting = waiting.filter(({ at }) => passedSince(at) < MEET_WITHIN_MS).slice(-MOST_WAITING)
  const other = waiting.find(each => each.half !== half && each.address === address)
  if (!other) {
    waiting.push({ half, address, at: Date.now() })
    return
  }
  waiting.splice(waiting.indexOf(other), 1)
  pressed.add(address)
  liveWindow(shell)?.webContents.downloadURL(address)
}

const wired = new WeakSet<Session>()

/** Takes over the downloads of the page's file links. */
export function wireDownloads(shell: Shell, session: Session) {
  if (wired.has(session)) return
  wired.add(session)
  session.on('will-download', (event, item, contents) => {
    if (contents !== liveWindow(shell)?.webContents || !pressed.delete(item.getURL())) return
    const path = placeFor(shell, item.getFilename())
    if (path) followDownload(shell, item, path)
    else {
      event.preventDefault()
      tell(shell, { name: safeName(item.getFilename()), state: 'failed' })
    }
  })
}

/** Null also where the folder is gone, or macOS's person keeps Velmo out of it. */
function placeFor({ host }: Shell, name: string): string | null {
  try {
    const path = freePath(host.app.getPath('downloads'), name)
    if (path) rmSync(partOf(path), { force: true })
    return path
  } catch (error) {
    logFailure('загрузка', error)
    return null
  }
}

const tell = (shell: Shell, event: DownloadEvent) => sendToPage(shell, 'velmo:download', event)

/** The name a file has while it arrives: the host writes into the path it is given, and may be cut off there. */
const partOf = (path: string) => `${path}.part`

/** Gives a whole file its name, or the next free one where somebody else has taken it meanwhile. Null: none. */
async function giveName(path: string, name: string): Promise<string | null> {
  try {
    return await onceFree(() => {
      const free = existsSync(path) ? freePath(dirname(path), name) : path
      if (free) renameSync(partOf(path), free)
      return free
    })
  } catch (error) {
    logFailure('загрузка', error)
    return null
  }
}

function followDownload(shell: Shell, item: DownloadItem, path: string) {
  const name = basename(path)
  let toldAt = 0
  let resumes = 0
  takenPaths.add(pathKey(path))
  item.setSavePath(partOf(path))
  tell(shell, { name, state: 'progressing', received: 0, total: item.getTotalBytes() })

  function resumeLater() {
    if (resumes >= RESUME_LIMIT || !item.canResume()) {
      item.cancel()
      return
    }
    resumes += 1
    setTimeout(() => {
      if (item.getState() !== 'interrupted') return
      if (item.canResume()) item.resume()
      else item.cancel()
    }, RESUME_STEP_MS * resumes)
  }

  item.on('updated', (_, state) => {
    if (state === 'interrupted') resumeLater()
    else if (passedSince(toldAt) >= PROGRESS_EVERY_MS) {
      toldAt = Date.now()
      const [received, total] = [item.getReceivedBytes(), item.getTotalBytes()]
      tell(shell, { name, state: 'progressing', received, total })
    }
  })
  item.once('done', async (_, state) => {
    const whole = state === 'completed' ? await giveName(path, item.getFilename()) : null
    takenPaths.delete(pathKey(path))
    if (!whole) {
      tell(shell, { name, state: 'failed' })
      return
    }
    await markFromInternet(shell.platform, whole)
    downloadedPaths.add(whole)
    tell(shell, { name, state: 'completed', path: whole })
    await openDownload(shell, whole)
  })
}

async function openDownload({ host }: Shell, path: string) {
  const opens = OPEN_RIGHT_AWAY.has(extname(path).slice(1).toLowerCase())
  const problem = opens ? await host.shell.openPath(path) : 'not to be opened'
  if (problem) host.shell.showItemInFolder(path)
}

export function revealDownload({ host }: Shell, path: unknown) {
  if (typeof path === 'string' && downloadedPaths.has(path)) host.shell.showItemInFolder(path)
}
