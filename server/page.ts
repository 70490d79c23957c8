// The interface, for whatever is not the gateway's own.
import { existsSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { pageFile } from '../scripts/serve.mjs'
import { drawTile, TILE_HEADERS } from '../scripts/tiles.mjs'
import { refuse } from './refusal'
import type { Answer } from './web'

const folder = fileURLToPath(new URL('../build/online', import.meta.url))

export function page(path: string): Answer {
  if (!existsSync(`${folder}/index.html`)) throw refuse(404, '404', 'Not found')
  const { file, headers } = pageFile(folder, path)
  return { status: 200, headers, file: { path: file, start: 0, end: statSync(file).size - 1 } }
}

/** A part of the small maps. */
export async function tile(name: string): Promise<Answer> {
  const bytes = drawTile(name)
  if (!bytes) throw refuse(404, '404', 'Not found')
  return { status: 200, headers: TILE_HEADERS, bytes }
}
