/*
 * Runs the project's command scripts as real processes and checks what they print, how they exit
 * and what they build. All of it happens in a temporary copy of the project, which shares
 * node_modules through a link. The helper command gathers a child's output until the child closes
 * or a pattern appears, and one AbortController ends those still running at the close. The tests
 * depend on their order: the first expects no build folder in the copy, and the second creates it.
 */
import { spawn } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { fitsNode, root } from './ensure.mjs'

const folder = mkdtempSync(join(tmpdir(), 'velmo-commands-'))
const running = new AbortController()

// Other tests read what is built in the project's own folder.
beforeAll(() => {
  // The paths are compared relative to the root, so only these top folders are left out; a folder
  // named build further down is copied.
  const left = new Set(['node_modules', 'build', '.git'])
  cpSync(root, folder, { recursive: true, filter: path => !left.has(relative(root, path)) })
  // The type matters only on Windows, where a junction needs no special rights and a symbolic link
  // may.
  symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'), 'junction')
})
afterAll(() => {
  // The children are stopped before their folder goes; the retries help while a dying one still
  // holds files.
  running.abort()
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
})

/** Runs a script of the copy until it ends or has said this. */
function command(args: string[], env: Record<string, string> = {}, until?: RegExp) {
  // NODE_ENV is emptied, since the test runner's own value would be inherited; a test can set
  // another through env.
  const child = spawn(process.execPath, args, {
    cwd: folder,
    env: { ...process.env, NODE_ENV: '', ...env },
    signal: running.signal,
  })
  // Aborting makes the child emit an error, which would be thrown if nobody listened.
  child.on('error', () => {})
  return new Promise<{ said: string; code: number | null }>(resolve => {
    let said = ''
    const hear = (text: Buffer) => {
      said += text
      // The child isn't stopped here, so a server stays up until afterAll. Its later close
      // resolves the promise again, which has no effect.
      if (until?.test(said)) resolve({ said, code: null })
    }
    child.stdout.on('data', hear)
    child.stderr.on('data', hear)
    child.on('close', code => resolve({ said, code }))
  })
}

/**
 * Port 0 lets the system pick one that is free. It stays taken until the caller calls free.
 */
async function takePort() {
  const server = createServer()
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return { port: String((server.address() as AddressInfo).port), free: () => server.close() }
}

/** In KB. */
function firstFile(web: string) {
  const assets = join(folder, web, 'assets')
  // Others are called so too, and which comes first differs by their content.
  const files = readdirSync(assets).filter(name => /^start-.*\.js$/.test(name))
  return Math.max(...files.map(name => statSync(join(assets, name)).size)) / 1024
}

test('a taken port is told before anything is built', async () => {
  const { port, free } = await takePort()
  const { said, code } = await command(['scripts/start.mjs'], { PORT: port })
  free()
  // The pattern allows exactly one line, so any further output of the script fails the test.
  expect(said).toMatch(new RegExp(`^Port ${port} is taken\\. .*\\n$`))
  expect(code).toBe(1)
  expect(existsSync(join(folder, 'build'))).toBe(false)
})

test('`npm start` serves what ships, whatever the shell calls its environment', async () => {
  // This build with an empty NODE_ENV is the measure: if the start file of the other differs by
  // less than 1 KB, the shell's "development" didn't get into it.
  await command(['node_modules/vite/bin/vite.js', 'build', '--outDir', join(folder, 'build/plain')])
  const { port, free } = await takePort()
  free()
  const env = { PORT: port, NODE_ENV: 'development' }
  const { said } = await command(['scripts/start.mjs'], env, /Velmo is open at/)
  expect(said).toContain(`http://localhost:${port}`)
  expect(Math.abs(firstFile('build/app/web') - firstFile('build/plain'))).toBeLessThan(1)
})

test('on Windows the commands start their tools, and those for other systems say so', async () => {
  // There `npm` and `npx` are scripts, and Node starts such only by a shell.
  writeFileSync(
    join(folder, 'windows.mjs'),
    `import processes from 'node:child_process'
import { syncBuiltinESMExports } from 'node:module'
Object.defineProperty(process, 'platform', { value: 'win32' })
for (const name of ['spawn', 'spawnSync', 'execFileSync']) {
  const start = processes[name]
  processes[name] = (program, ...rest) => {
    const options = rest.find(each => each && !Array.isArray(each))
    const code = /\\.cmd$/.test(program) ? 'EINVAL' : /^(npm|npx|which)$/.test(program) && 'ENOENT'
    if (!code || options?.shell) return start(program, ...rest)
    const error = Object.assign(new Error(code), { code })
    if (name === 'execFileSync') throw error
    return { status: null, error }
  }
}
syncBuiltinESMExports()
`,
  )
  // The module is loaded before the script, so the script already sees win32 and process functions
  // that fail as they do there: a .cmd file without a shell gives EINVAL, a bare npm, npx or which
  // gives ENOENT.
  const onWindows = (...args: string[]) => command(['--import', './windows.mjs', ...args])
  expect((await onWindows('scripts/dev.mjs', '--version')).said).toMatch(/^vite\/\d/)
  for (const script of ['server/start.mjs', 'scripts/test.mjs', 'scripts/bench.mjs'])
    expect(await onWindows(script)).toEqual({ said: expect.stringMatching(/^.*WSL.*\n$/), code: 1 })
})

// The range has a gap between 21.0.0 and 22.12.0, so 21.7.0 and 22.11.0 fail though they are newer
// than 20.19.0.
test.each([
  ['20.10.0', false],
  ['20.19.0', true],
  ['21.7.0', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['26.0.0', true],
])('Node %s will do: %s', (version, will) => expect(fitsNode('^20.19.0 || >=22.12.0', version)).toBe(will))
