// The interface, for whatever is not the gateway's own.
import { existsSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findGifs, gifFile } from '../scripts/gifs.mjs'
import { pageFile } from '../scripts/serve.mjs'
import { drawTile, TILE_HEADERS } from '../scripts/tiles.mjs'
import { refuse } from './refusal'
import type { Answer, Request } from './web'

const folder = fileURLToPath(new URL('../build/online', import.meta.url))

const whole = (path: string, headers: Record<string, string>): Answer => ({
  status: 200,
  headers,
  file: { path, start: 0, end: statSync(path).size - 1 },
})

export function page(path: string): Answer {
  const found = existsSync(`${folder}/index.html`) && pageFile(folder, path)
  if (!found) throw refuse(404, '404', 'Not found')
  return whole(found.file, found.headers)
}

/** A part of the small maps. */
export async function tile(name: string): Promise<Answer> {
  const bytes = drawTile(name)
  if (!bytes) throw refuse(404, '404', 'Not found')
  return { status: 200, headers: TILE_HEADERS, bytes }
}

/** GIFs that fit some words. */
export async function gifs(_: string, { query, headers }: Request): Promise<Answer> {
  const origin = `${headers['x-forwarded-proto'] ?? 'http'}://${headers.host}`
  return { status: 200, json: findGifs(query, origin) }
}

/** A found GIF, moving or still. Without a file's name it is the screen of a chat's media. */
export async function gif(name: string): Promise<Answer> {
  if (!name.includes('/')) return page(`/media/${name}`)
  const found = gifFile(name)
  if (!found) throw refuse(404, '404', 'Not found')
  return whole(found.file, found.headers)
}
