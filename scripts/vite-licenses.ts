import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'
import type { LicenseData, LicensePackage } from '../interface/src/features/licenses/data'

type Locked = { version: string; license?: string; dev?: boolean; devOptional?: boolean; cpu?: string[] }
type Manifest = { name?: string; license?: string; repository?: string | { url?: string } }
type Found = LicensePackage & { text: string }

const root = fileURLToPath(new URL('..', import.meta.url))
const read = (path: string) => (existsSync(root + path) ? readFileSync(root + path, 'utf8') : '')

/** Developers only start the desktop host from its package, but people get it with the app. */
const HOST = 'node_modules/electron'

/** What is made for one processor alone serves a package's own build. */
const ships = (path: string, { dev, devOptional, cpu }: Locked) =>
  path === HOST || (path.startsWith('node_modules/') && !dev && !devOptional && !cpu)

/** The licence's own words speak of copyright as well. */
const NOTICE = /^\W*(Copyright (?!\[|Holder|and ).*\w.*?)\s*$/gm

/** Paragraphs in place of lines of a fixed width; points of a list stay apart. */
const reflow = (text: string) =>
  text
    .split(/\n\s*\n|\n*-{5,}\n*/)
    .map(part => part.trim().replace(/\s*\n\s*(?![-*•] |\(?\w{1,2}[.)] )/g, ' '))
    .join('\n\n')

/** Where a package's source can be read; empty where it doesn't say. */
export function sourceOf(repository: Manifest['repository']): string {
  const address = (typeof repository === 'string' ? repository : repository?.url) ?? ''
  const short = /^(?:github:)?([\w.-]+\/[\w.-]+)$/.exec(address)
  if (short) return `https://github.com/${short[1]}`
  const whole = /^(?:git\+)?(?:https?|ssh|git):\/\/(?:[^/@]+@)?([^/]+)\/(.+)$/.exec(address)
  const [, host, path = ''] = whole ?? /^git@([^:]+):(.+)$/.exec(address) ?? []
  return host ? `https://${host}/${path.replace(/(\.git)?\/?$/, '')}` : ''
}

function packageAt(path: string, locked: Locked): Found {
  const manifest: Manifest = JSON.parse(read(`${path}/package.json`) || '{}')
  const file = existsSync(root + path) && readdirSync(root + path).find(name => /^licen[cs]e/i.test(name))
  const text = file ? read(`${path}/${file}`) : ''
  return {
    name: manifest.name ?? path.slice(path.lastIndexOf('node_modules/') + 'node_modules/'.length),
    version: locked.version,
    license: manifest.license ?? locked.license ?? '',
    copyright: [...new Set(Array.from(text.matchAll(NOTICE), ([, notice]) => notice))].join('; '),
    url: sourceOf(manifest.repository),
    text: reflow(text.replace(NOTICE, '').trim()),
  }
}

const byCode = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

const HEADINGS: Record<string, string> = {
  MIT: 'MIT License',
  'Apache-2.0': 'Apache License 2.0',
  'BSD-2-Clause': 'BSD 2-Clause License',
  'BSD-3-Clause': 'BSD 3-Clause License',
  ISC: 'ISC License',
  'OFL-1.1': 'SIL Open Font License 1.1',
}

/** What the desktop host brings along has a list of its own. */
const HOST_LINKS = {
  Chromium: 'https://chromium.googlesource.com/chromium/src/+/HEAD/LICENSE',
  'Node.js': 'https://github.com/nodejs/node/blob/HEAD/LICENSE',
}

/** What the app is built from, by the lock file and the packages that are installed. */
export function collectLicenses(): LicenseData {
  const { packages: locked } = JSON.parse(read('package-lock.json')) as { packages: Record<string, Locked> }
  const found = Object.entries(locked)
    .filter(([path, entry]) => ships(path, entry))
    .map(([path, entry]) => packageAt(path, entry))
    .sort((a, b) => byCode(a.name, b.name) || byCode(a.version, b.version))

  // The shortest copy is the plainest.
  const texts = Object.entries(HEADINGS).flatMap(([id, heading]) => {
    const copies = found.filter(({ license, text }) => license === id && text).map(({ text }) => text)
    return copies.length ? [[heading, copies.sort((a, b) => a.length - b.length)[0]!]] : []
  })
  const ids = new Set(found.flatMap(({ license }) => license.split(/ AND | OR |[()]/).filter(Boolean)))
  const others = [...ids].filter(id => !HEADINGS[id]).sort(byCode)
  const links = others.map(id => [id, `https://spdx.org/licenses/${id}.html`])

  const rows = new Map(found.map(({ text, ...row }) => [`${row.name}@${row.version}`, row]))
  return {
    packages: [...rows.values()],
    texts: Object.fromEntries(texts),
    links: { ...Object.fromEntries(links), ...HOST_LINKS },
  }
}

const escaped = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`)

const linked = (text: string, url: string) =>
  url ? `<a href="${escaped(url)}">${escaped(text)}</a>` : escaped(text)

/** The same list for whoever reads it in a browser. */
const licensePage = ({ packages, texts, links }: LicenseData) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Velmo: licenses</title>
<style>
  :root { color-scheme: light dark }
  body { max-width: 45rem; margin: 2rem auto; padding: 0 1rem; font: 1rem/1.5 system-ui; overflow-wrap: anywhere }
  pre { white-space: pre-wrap; font-size: 0.8rem }
  small { display: block }
</style>
<h1>Licenses</h1>
<ul>
${packages
  .map(
    ({ name, version, license, copyright, url }) =>
      `<li>${linked(`${name} ${version}`, url)}<small>${escaped([license, copyright].filter(Boolean).join(' · '))}</small>`,
  )
  .join('\n')}
</ul>
<ul>
${Object.entries(links)
  .map(([name, url]) => `<li>${linked(name, url)}`)
  .join('\n')}
</ul>
${Object.entries(texts)
  .map(([name, text]) => `<h2>${escaped(name)}</h2>\n<pre>${escaped(text)}</pre>`)
  .join('\n')}
</html>
`

const NAME = 'virtual:licenses'
const PAGE = 'licenses.html'

/** The list for the screen, which loads it by itself, and as a page at the root. */
export const licenses = (): Plugin => ({
  name: 'velmo-licenses',
  resolveId: id => (id === NAME ? `\0${NAME}` : undefined),
  load: id => (id === `\0${NAME}` ? `export default ${JSON.stringify(collectLicenses())}` : undefined),
  generateBundle() {
    this.emitFile({ type: 'asset', fileName: PAGE, source: licensePage(collectLicenses()) })
  },
})
