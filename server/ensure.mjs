// Finds the programs of PostgreSQL 15 or newer, and installs Debian's where that is possible.
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { installDebian, onPath } from '../scripts/ensure.mjs'

const debian = '/usr/lib/postgresql'

function version(folder) {
  try {
    const told = execFileSync(`${folder}/postgres`, ['--version'], { encoding: 'utf8' })
    return Number(/(\d+)/.exec(told)?.[1])
  } catch {
    return 0
  }
}

/** The folder with `initdb`, `pg_ctl` and `postgres`, or an empty text; `major` wants this version alone. */
function findPostgres(major) {
  const folders = []
  try {
    const newestFirst = readdirSync(debian).sort((a, b) => Number(b) - Number(a))
    folders.push(...newestFirst.map(name => `${debian}/${name}/bin`))
  } catch {}
  for (const folder of (process.env.PATH ?? '').split(':')) if (folder) folders.push(folder)
  return folders.find(folder => (major ? version(folder) === major : version(folder) >= 15)) ?? ''
}

export function ensurePostgres(major) {
  const name = major ? `postgresql-${major}` : 'postgresql'
  const folder = findPostgres(major) || (installDebian(name) && findPostgres(major))
  if (folder) return folder
  if (major) {
    const words = `The kept data needs PostgreSQL ${major}, which made it. Install that version as well.`
    throw Object.assign(new Error(words), { advice: true })
  }
  throw new Error(
    'The server needs PostgreSQL 15 or newer with its “contrib” extensions. Install them and put the programs on the PATH.',
  )
}

const emojiFont = '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf'

/** Without them the server runs, but makes no stickers of films and writes no emoji on pictures. */
export function ensureStickerTools() {
  const missing = [
    !(onPath('ffmpeg') && onPath('ffprobe')) && 'ffmpeg',
    // Other systems have one of their own.
    process.platform === 'linux' && !existsSync(emojiFont) && 'fonts-noto-color-emoji',
  ].filter(Boolean)
  if (missing.length && !installDebian(...missing))
    console.warn(`For all stickers install ${missing.join(' and ')}.`)
}
