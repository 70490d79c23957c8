// A page that is open goes on asking for the files of its own build, so those outlive a new one by a day.
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs'
import { basename, dirname, join, sep } from 'node:path'
import { root } from './ensure.mjs'

const KEPT_MS = 24 * 60 * 60 * 1000

/**
 * Where they lie: not in the build itself, which the installers pack.
 * @param {string} folder
 */
export const earlierFolder = folder => join(root, 'build/earlier', basename(folder))

/** @param {string} folder */
const filesIn = folder =>
  existsSync(folder)
    ? readdirSync(folder, { recursive: true })
        .map(String)
        .filter(name => statSync(join(folder, name)).isFile())
    : []

/**
 * Takes out of a built folder the assets that its newest build hasn't written.
 * @param {string} folder
 * @param {(path: string) => boolean} isWritten
 */
export function putAside(folder, isWritten) {
  const kept = earlierFolder(folder)
  for (const path of filesIn(kept)) {
    const file = join(kept, path)
    if (Date.now() - statSync(file).mtimeMs > KEPT_MS) rmSync(file)
  }
  const now = new Date()
  for (const name of filesIn(join(folder, 'assets'))) {
    const path = join('assets', name)
    if (isWritten(path.replaceAll(sep, '/'))) continue
    const file = join(kept, path)
    mkdirSync(dirname(file), { recursive: true })
    renameSync(join(folder, path), file)
    utimesSync(file, now, now)
  }
}
