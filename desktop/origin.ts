import { existsSync, statSync } from 'node:fs'
import { join, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import { isOurs } from './addresses'
import type { Shell } from './shell'

// A packager leaves out folders of the first name, so a release moves the files to the second.
const VENDOR_FROM = 'assets/node_modules/'
const VENDOR_TO = 'assets/vendor/'

const CSP = "object-src 'none'; base-uri 'self'; frame-src 'self' https: blob:"
const CSP_REPORT_ONLY = "script-src 'self' 'unsafe-eval' blob:; worker-src 'self' blob:"

/** Must be given before the host is ready, or the page gets no storage, microphone or script cache. */
export const SCHEME = {
  scheme: 'app',
  privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true },
}

const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false

/** The file for a page address; every address that names none is a screen of the interface. Null: a forged path. */
function fileFor(web: string, address: string): string | null {
  let path = decodeURIComponent(new URL(address).pathname).replace(/^\/+/, '')
  if (path.startsWith(VENDOR_FROM) && existsSync(join(web, VENDOR_TO)))
    path = VENDOR_TO + path.slice(VENDOR_FROM.length)
  const file = join(web, path)
  if (!path || !isFile(file)) return join(web, 'index.html')
  return file.startsWith(web + sep) ? file : null
}

/** Only a film that comes in parts can be wound. */
async function partOf(answer: Response, range: string | null): Promise<Response> {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  if (!from) return answer
  const bytes = await answer.arrayBuffer()
  const size = bytes.byteLength
  const start = Number(from)
  const end = Math.min(to ? Number(to) : size, size - 1)
  const headers = new Headers(answer.headers)
  headers.delete('Content-Length')
  headers.set('Content-Range', start > end ? `bytes */${size}` : `bytes ${start}-${end}/${size}`)
  return start > end
    ? new Response(null, { status: 416, headers })
    : new Response(bytes.slice(start, end + 1), { status: 206, headers })
}

/** Serves the built interface under its private origin. */
export function serveExport({ host, folder }: Shell) {
  const web = join(folder, 'web')
  host.protocol.handle('app', async ({ url, headers: asked }) => {
    const file = isOurs(url) ? fileFor(web, url) : null
    if (!file) return new Response('Not found', { status: 404 })
    const answer = await host.net.fetch(pathToFileURL(file).href)
    const page = file.endsWith('.html')
    const script = /\.[cm]?js$/.test(file)
    if (!page && !script) return partOf(answer, asked.get('range'))
    const headers = new Headers(answer.headers)
    // A worker whose script has another type fails without a word.
    if (script) headers.set('Content-Type', 'text/javascript; charset=utf-8')
    if (page) {
      headers.set('Content-Security-Policy', CSP)
      headers.set('Content-Security-Policy-Report-Only', CSP_REPORT_ONLY)
    }
    return new Response(answer.body, { status: answer.status, statusText: answer.statusText, headers })
  })
}
