import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { BrowserContext } from 'playwright-core'
import { build, type Plugin, type Rolldown } from 'vite'
import { root } from '../../scripts/ensure.mjs'
import { serve } from '../../scripts/serve.mjs'
import type { Somebody, TestServer } from '../../server/testing'
import { newPerson, openApp } from './app'
import { sessionOf } from './online'

declare global {
  interface Window {
    /** When the chat list stood on the screen. */
    shownAt?: number
  }
}

/** Notes when the chat list is seen: the demo's, or one with this name in it. Call it before the page opens. */
export const watchList = (context: BrowserContext, name = 'Айгерим Омарова') =>
  context.addInitScript(name => {
    const note = (time: number) => {
      window.shownAt = time
    }
    const look = () => {
      const fades = document.querySelector('[data-phase="coming"]')
      const shown = !fades && document.getElementById('root')?.textContent?.includes(name)
      requestAnimationFrame(shown ? note : look)
    }
    requestAnimationFrame(look)
  }, name)

/** What loads some time after the list would come before it on a busy machine. */
const holdBackTimers = (context: BrowserContext) =>
  context.addInitScript(() => {
    const start = window.setTimeout
    window.setTimeout = ((run: TimerHandler, ms = 0, ...rest: unknown[]) =>
      start(run, ms < 200 ? ms : ms + 60_000, ...rest)) as typeof setTimeout
  })

type Imports = { static: readonly string[]; late: readonly string[] }

/** Who imports what, as the build has found it. */
function noteImports(imports: Map<string, Imports>): Plugin {
  return {
    name: 'velmo-note-imports',
    buildEnd() {
      for (const id of this.getModuleIds()) {
        const { importedIds = [], dynamicallyImportedIds = [] } = this.getModuleInfo(id) ?? {}
        imports.set(id, { static: importedIds, late: dynamicallyImportedIds })
      }
    },
  }
}

const shortName = (id: string) => id.replace(/^.*node_modules\//, '').replace(`${root}interface/`, '')

/** For each loaded module the way to it from the page's first script, by as few `import()` as there are. */
function waysFrom(first: string, imports: Map<string, Imports>, loaded: Set<string>): Map<string, string> {
  const ways = new Map([[first, shortName(first)]])
  const reach = (from: readonly string[], how: keyof Imports) =>
    from.flatMap(id =>
      imports.get(id)![how].filter(next => {
        if (!loaded.has(next) || ways.has(next)) return false
        ways.set(next, `${ways.get(id)} > ${how === 'late' ? 'import() ' : ''}${shortName(next)}`)
        return true
      }),
    )
  for (let late = [first]; late.length; ) {
    const all = [...late]
    for (let ring = late; ring.length; all.push(...ring)) ring = reach(ring, 'static')
    late = reach(all, 'late')
  }
  return ways
}

const gzipped = (code: string | Uint8Array) => gzipSync(code).length / 1024

/** Gives out this build in place of the one that the backend serves. */
const servePage = (context: BrowserContext, folder: string) =>
  context.route('**/*', (route, request) => {
    const page = request.isNavigationRequest()
    const path = join(folder, page ? 'index.html' : new URL(request.url()).pathname)
    return page || existsSync(path) ? route.fulfill({ path }) : route.fallback()
  })

/** Each module's part of what its file weighs. */
function weigh(chunk: Rolldown.OutputChunk): [id: string, size: number][] {
  const alone = Object.entries(chunk.modules).map(([id, { code }]) => [id, gzipped(code ?? '')] as const)
  const all = alone.reduce((sum, [, size]) => sum + size, 0)
  return alone.map(([id, size]) => [id, (size / all) * gzipped(chunk.code)])
}

type Mode = 'production' | 'online'
type Visit = { language: string; signedIn?: { server: TestServer; person: Somebody; chat: string } }

/** The scripts of this build that a first visit asks for until the chat list is painted. */
async function filesOfStart(folder: string, { language, signedIn }: Visit): Promise<string[]> {
  const server = await serve({ folder })
  const context = await newPerson({
    storage: {
      'velmo.language': language,
      'velmo.language.chosen': '1',
      ...(signedIn && sessionOf(signedIn.person)),
    },
  })
  await watchList(context, signedIn?.chat)
  await (signedIn ? servePage(context, folder) : holdBackTimers(context))
  const page = await openApp({ context, url: signedIn?.server.url ?? server.url })
  await page.waitForFunction(() => window.shownAt)
  // The second start has its list at hand; the first one uses the wait for the backend to load what comes later.
  if (signedIn) {
    await page.waitForFunction(name => JSON.stringify({ ...localStorage }).includes(name), signedIn.chat)
    await holdBackTimers(context)
    // What is asked for too early comes in time only on a slow machine.
    const session = await context.newCDPSession(page)
    await session.send('Emulation.setCPUThrottlingRate', { rate: 8 })
    await page.reload()
    await page.waitForFunction(() => window.shownAt)
  }
  const files = await page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .filter(({ name, startTime }) => name.endsWith('.js') && startTime < window.shownAt!)
      .map(({ name }) => new URL(name).pathname.slice(1)),
  )
  await context.close()
  await server.close()
  return files
}

/** What `npm test` has built, in KB gzip. */
export async function startLoad(mode: Mode, visit: Visit): Promise<number> {
  const folder = join(root, mode === 'online' ? 'build/online' : 'build/app/web')
  const files = await filesOfStart(folder, visit)
  return files.reduce((sum, file) => sum + gzipped(readFileSync(join(folder, file))), 0)
}

/** Builds once more, to tell which modules weigh most and who asks for them. */
export async function largestOfStart(mode: Mode, visit: Visit): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-start-'))
  const imports = new Map<string, Imports>()
  // Vitest asks for the views' development build, which weighs twice as much.
  process.env.NODE_ENV = 'production'
  const built = (await build({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'error',
    mode,
    // As the last plugin, since a mode may name a folder of its own.
    plugins: [noteImports(imports), { name: 'velmo-folder', config: () => ({ build: { outDir: folder } }) }],
  })) as Rolldown.RolldownOutput
  const files = await filesOfStart(folder, visit)
  rmSync(folder, { recursive: true })
  const chunks = built.output.filter(file => file.type === 'chunk')
  const first = [...imports.keys()].find(id => id.endsWith('interface/main.tsx'))!
  const modules = chunks.filter(({ fileName }) => files.includes(fileName)).flatMap(weigh)
  const ways = waysFrom(first, imports, new Set(modules.map(([id]) => id)))
  return modules
    .sort(([, a], [, b]) => b - a)
    .slice(0, 40)
    .map(
      ([id, size]) =>
        `${size.toFixed(1).padStart(5)} KB  ${ways.get(id) ?? `${shortName(id)}, only as it shares a file`}`,
    )
}
