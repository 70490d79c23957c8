import { createReadStream, statSync } from 'node:fs'
import { createServer } from 'node:http'
import { extname, join, normalize, sep } from 'node:path'
import { earlierFolder } from './earlier.mjs'
import { root } from './ensure.mjs'
import { findGifs, gifFile } from './gifs.mjs'
import { drawTile, TILE_HEADERS } from './tiles.mjs'

const TYPES = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
  '.wasm': 'application/wasm',
}

const isFile = path => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false

/**
 * What a built interface answers under a path. A path that is no file gets the index page, so that the router finds
 * its screen, but for a missing part of a build, which is null.
 * @param {string} folder
 * @param {string} path
 */
export function pageFile(folder, path) {
  const asset = path.startsWith('/assets/')
  const found = [folder, ...(asset ? [earlierFolder(folder)] : [])]
    .map(place => ({ place, file: normalize(join(place, path)) }))
    .find(({ place, file }) => file.startsWith(place + sep) && isFile(file))
  if (asset && !found) return null
  const file = found?.file ?? join(folder, 'index.html')
  return {
    file,
    headers: {
      'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream',
      // Otherwise any website could lay the app unseen under what its visitors press.
      'X-Frame-Options': 'SAMEORIGIN',
      // Built scripts carry their content in their name; everything else is asked for afresh.
      'Cache-Control': asset ? 'max-age=31536000, immutable' : 'no-cache',
    },
  }
}

/**
 * Serves the built interface.
 * @returns {Promise<{ url: string, close(): Promise<void> }>}
 */
export function serve({ port = 0, folder = join(root, 'build/app/web') } = {}) {
  const server = createServer((request, response) => {
    let path = '/'
    try {
      path = decodeURIComponent(new URL(request.url ?? '/', 'http://localhost').pathname)
    } catch {
      // An address that can't be read gets the index page.
    }
    // No file can have such a name, and asking for one throws.
    if (path.includes('\0')) {
      response.writeHead(400).end()
      return
    }
    if (path.startsWith('/tiles/')) {
      const tile = drawTile(path.slice('/tiles/'.length))
      response.writeHead(tile ? 200 : 404, tile ? TILE_HEADERS : {}).end(tile)
      return
    }
    if (path === '/sticker-tools/gifs') {
      const { host } = request.headers
      const found = findGifs(new URL(request.url ?? '/', 'http://localhost').searchParams, `http://${host}`)
      // The desktop shell's page asks from another origin.
      const headers = { 'Content-Type': 'application/json', 'Access-Control-Allow-Origin': '*' }
      response.writeHead(200, headers).end(JSON.stringify(found))
      return
    }
    const gif = path.startsWith('/media/') ? gifFile(path.slice('/media/'.length)) : null
    const page = gif ?? pageFile(folder, path)
    if (!page) {
      response.writeHead(404).end()
      return
    }
    const { file } = page
    const size = statSync(file).size
    const headers = { ...page.headers, 'Accept-Ranges': 'bytes' }
    const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '')
    const start = range ? Number(range[1]) : 0
    const end = range?.[2] ? Math.min(Number(range[2]), size - 1) : size - 1
    if (range && start > end) {
      response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
      return
    }
    if (range) headers['Content-Range'] = `bytes ${start}-${end}/${size}`
    response.writeHead(range ? 206 : 200, { ...headers, 'Content-Length': end - start + 1 })
    createReadStream(file, { start, end }).pipe(response)
  })
  return new Promise((done, failed) => {
    server.once('error', failed)
    server.listen(port, '127.0.0.1', () => {
      const address = server.address()
      const close = () =>
        new Promise(closed => {
          server.close(() => closed(undefined))
          server.closeAllConnections()
        })
      done({ url: `http://localhost:${typeof address === 'object' ? address?.port : port}`, close })
    })
  })
}
