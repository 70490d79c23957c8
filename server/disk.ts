import { copyFile, link, open, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Database } from './database'
import { Refusal } from './refusal'
import type { Claims } from './tokens'
import type { Answer } from './web'

const missing = () => new Refusal(404, { statusCode: '404', error: 'not_found', message: 'Object not found' })

/** For `catch`: this refusal where the disk has no room. */
export const whereFull = (refusal: Refusal) => (error: unknown) => {
  throw (error as { code?: string }).code === 'ENOSPC' ? refusal : error
}

/** Stored files never change, so a copy can share their bytes. It outlives a power cut. */
export async function copyStored(from: string, to: string) {
  await link(from, to).catch(() => copyFile(from, to))
  const file = await open(to)
  await file.sync().finally(() => file.close())
}

/** Stored files by the id in their row, so that no name from outside becomes a path. */
export function disk(folder: string) {
  const pathOf = (id: string) => join(folder, id)
  return {
    pathOf,
    size: (id: string) =>
      stat(pathOf(id)).then(
        ({ size }) => size,
        () => 0,
      ),
    remove: (id: string) => rm(pathOf(id), { force: true }),
    copy: (from: string, to: string) => copyStored(pathOf(from), pathOf(to)),
    /** The file, or the part that the request's range names. */
    async send(id: string, mime: string, range = '', headers: Record<string, string> = {}): Promise<Answer> {
      const { size } = await stat(pathOf(id)).catch(() => {
        throw missing()
      })
      const all = {
        'content-type': mime,
        'accept-ranges': 'bytes',
        // Whatever was uploaded, it runs no script under the server's address.
        'x-content-type-options': 'nosniff',
        'content-security-policy': "sandbox; default-src 'none'",
        'cross-origin-resource-policy': 'cross-origin',
        ...headers,
      }
      const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? []
      if (!first && !last) {
        return { status: 200, headers: all, file: { path: pathOf(id), start: 0, end: size - 1 } }
      }
      const start = first ? Number(first) : Math.max(0, size - Number(last))
      const end = first && last ? Math.min(Number(last), size - 1) : size - 1
      if (start > end) return { status: 416, headers: { ...all, 'content-range': `bytes */${size}` } }
      return {
        status: 206,
        headers: { ...all, 'content-range': `bytes ${start}-${end}/${size}` },
        file: { path: pathOf(id), start, end },
      }
    },
  }
}

/**
 * By a signed link: it opens its file until it runs out or staff take the message down. `held`: staff got it since.
 */
export const linked =
  ({ own }: Database, disk: Disk) =>
  async (id: string, { mime, held }: Claims, range?: string, headers?: Record<string, string>) => {
    const [file] = held ? [] : await own(query => query('select app.is_held($1) as held', [id]))
    if (file?.held) throw missing()
    return disk.send(id, String(mime), range, headers)
  }

export type Disk = ReturnType<typeof disk>
