// Finds the programs of PostgreSQL 15 or newer, and installs Debian's where that is possible.
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { installDebian, onPath, stop } from '../scripts/ensure.mjs'

const debian = '/usr/lib/postgresql'
// It leaves versions that aren't its newest off the PATH.
const homebrew = ['/opt/homebrew/opt', '/usr/local/opt']

function version(folder) {
  try {
    const told = execFileSync(`${folder}/postgres`, ['--version'], { encoding: 'utf8' })
    return Number(/(\d+)/.exec(told)?.[1])
  } catch {
    return 0
  }
}

const namesIn = folder => (existsSync(folder) ? readdirSync(folder) : [])

/** The folder with `initdb`, `pg_ctl` and `postgres`, or an empty text; `major` wants this version alone. */
function findPostgres(major) {
  const newestFirst = namesIn(debian).sort((a, b) => Number(b) - Number(a))
  const brewed = homebrew.flatMap(folder =>
    namesIn(folder)
      .filter(name => name.startsWith('postgresql'))
      .map(name => `${folder}/${name}/bin`),
  )
  const listed = (process.env.PATH ?? '').split(':').filter(Boolean)
  const folders = [...newestFirst.map(name => `${debian}/${name}/bin`), ...listed, ...brewed]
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
  const remedy =
    process.platform === 'darwin'
      ? 'brew install postgresql@17'
      : onPath('apt-get')
        ? 'sudo apt-get install postgresql'
        : 'install it with its “contrib” extensions and put its programs on the PATH'
  stop(`The server needs PostgreSQL 15 or newer: ${remedy}`)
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
