import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { standIn } from './host/electron'
import { schemes } from './host/network'
import { serveExport } from './origin'
import { createShell } from './shell'

const folder = mkdtempSync(join(tmpdir(), 'velmo-origin-'))
const web = join(folder, 'web')
/**
 * `main.cjs` lies beside `web`, so a path that climbs out has something to find. The font is four
 * bytes long, and the range cases count on that.
 */
const files: Record<string, string> = {
  'main.cjs': 'outside',
  'web/index.html': 'index',
  'web/terms.html': 'terms',
  'web/worker.js': 'worker',
  'web/assets/lib.mjs': 'module',
  'web/assets/font.woff2': 'font',
}
for (const [name, text] of Object.entries(files)) {
  mkdirSync(join(folder, name, '..'), { recursive: true })
  writeFileSync(join(folder, name), text)
}
afterAll(() => rmSync(folder, { recursive: true }))

serveExport(createShell({ host: standIn as never, platform: 'win32', folder, testRun: false }))
const ask = async (address: string, range = '') => {
  // The handler reads nothing but the address and the headers, so this much of a request is
  // enough.
  const request = { url: address, headers: new Headers(range ? { range } : {}) }
  const answer = (await schemes.get('app')!(request as never)) as Response
  const header = (name: string) => answer.headers.get(name)
  return {
    status: answer.status,
    text: await answer.text(),
    part: header('content-range'),
    type: header('content-type'),
    policies: [header('content-security-policy'), header('content-security-policy-report-only')],
  }
}
/**
 * Written out again instead of imported: a changed policy fails here until both places agree.
 */
const CSP = "object-src 'none'; base-uri 'self'; frame-src 'self' https: blob:"
const REPORT = "script-src 'self' 'unsafe-eval' blob:; worker-src 'self' blob:"

// A folder and a missing script both fall back to the index, and all leading slashes are dropped,
// so `//terms.html` is `terms.html`.
test.each([
  ['app://velmo', 'index'],
  ['app://velmo/chat/42?a=1', 'index'],
  ['app://velmo/assets/', 'index'],
  ['app://velmo/assets/missing.js', 'index'],
  ['app://velmo//terms.html', 'terms'],
])('%s is a page with both policies', async (address, text) =>
  expect(await ask(address)).toMatchObject({ text, policies: [CSP, REPORT] }),
)

// `%2F` is no separator to the URL parser, so `..` survives until the path is decoded to
// `../main.cjs`. That file exists but lies outside `web`, hence the 404.
test.each([
  ['app://velmo/worker.js', 'worker', /javascript/],
  ['app://velmo/assets/lib.mjs', 'module', /javascript/],
  ['app://velmo/assets/font.woff2', 'font', /font/],
  ['app://velmo/..%2Fmain.cjs', 'Not found', /text/],
  ['app://velmox/index.html', 'Not found', /text/],
])('%s answers "%s" without a policy', async (address, text, type) => {
  const answer = await ask(address)
  expect(answer).toMatchObject({ text, policies: [null, null] })
  expect(answer.type).toMatch(type)
})

// An end past the file is cut to the last byte: 99 becomes 3. A start of 4 lies beyond it, which
// gives 416. `bytes=-2` has no first number, so the whole file comes.
test.each([
  ['bytes=0-', 206, 'font', 'bytes 0-3/4'],
  ['bytes=1-2', 206, 'on', 'bytes 1-2/4'],
  ['bytes=2-99', 206, 'nt', 'bytes 2-3/4'],
  ['bytes=4-', 416, '', 'bytes */4'],
  ['bytes=-2', 200, 'font', null],
])('of a file, %s gives %i', async (range, status, text, part) =>
  expect(await ask('app://velmo/assets/font.woff2', range)).toMatchObject({ status, text, part }),
)

test('a build that was prepared for release serves the moved files under their old names', async () => {
  expect(readdirSync(web)).not.toContain('vendor')
  // The old name is only rewritten once this folder exists: `assets/node_modules/icons.woff2` is
  // then read from `assets/vendor/icons.woff2`.
  mkdirSync(join(web, 'assets/vendor'))
  writeFileSync(join(web, 'assets/vendor/icons.woff2'), 'moved')
  expect(await ask('app://velmo/assets/node_modules/icons.woff2')).toMatchObject({ text: 'moved' })
})
