import { fork } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { buildShell, buildStandIn } from '../build.mjs'
import type { control } from './control'
import type { standIn } from './electron'
import type { Options } from './options'

type Host = typeof standIn & { control: typeof control }
type Launch = Options & { args?: string[]; env?: Record<string, string> }
type Answer = { id: number; value?: never; error?: string }

/** Builds the shell around a small page of the test, in a folder that no other run touches. */
export async function prepare(web: Record<string, string>, settings: Record<string, string> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-shell-'))
  const app = join(folder, 'app')
  for (const [name, text] of Object.entries(web)) {
    const file = join(app, 'web', name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, text)
  }
  await Promise.all([buildShell(app, settings), buildStandIn(join(folder, 'host'))])
  return {
    folder,
    launch: (launched: Launch = {}) => launch(folder, launched),
    remove: () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 }),
  }
}

/** Runs the shell in a process and with a profile of its own. */
export async function launch(folder: string, { args = [], env = {}, ...options }: Launch) {
  const child = fork(fileURLToPath(new URL('run.mjs', import.meta.url)), args, {
    silent: true,
    env: {
      ...process.env,
      DISPLAY: '',
      TMPDIR: folder,
      HOME: folder,
      XDG_CONFIG_HOME: join(folder, 'config'),
      LOCALAPPDATA: join(folder, 'cache'),
      VELMO_APP: join(folder, 'app'),
      VELMO_STAND_IN: JSON.stringify({ controlled: true, ...options }),
      ...env,
    },
  })
  let output = ''
  child.stdout!.on('data', data => {
    output += data
  })
  child.stderr!.on('data', data => {
    output += data
  })
  const exit = new Promise<number | null>(resolve => child.once('exit', resolve))
  const waiting = new Map<number, (answer: Answer) => void>()
  child.on('message', (answer: Answer) => waiting.get(answer.id)?.(answer))
  let asked = 0

  /** Runs a function in the main process; it sees the host and its own values, nothing else. */
  async function host<T, V extends unknown[]>(
    run: (host: Host, ...values: V) => T,
    ...values: V
  ): Promise<Awaited<T>> {
    asked += 1
    const id = asked
    const answer = await new Promise<Answer>((resolve, reject) => {
      waiting.set(id, resolve)
      exit.then(() => reject(new Error(`The shell has ended:\n${output}`)))
      child.send({ id, code: String(run), values }, error => error && reject(error))
    })
    waiting.delete(id)
    if (answer.error) throw new Error(answer.error)
    return answer.value as Awaited<T>
  }

  /** The value of an expression in the page of the first window. */
  const page = (expression: string) =>
    host(
      ({ BrowserWindow }, code) => BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(code),
      expression,
    )

  return {
    host,
    page,
    exit,
    kill: () => child.kill('SIGKILL'),
    output: () => output,
    /** Ends the application as a person would, so that it stores what it has. */
    async quit() {
      host(({ app }) => app.quit()).catch(() => {})
      await exit
    },
    loaded: () =>
      Promise.race([
        until(() => page(`document.readyState === 'complete'`)),
        exit.then(() => Promise.reject(new Error(`The shell has ended:\n${output}`))),
      ]),
  }
}

export async function until<T>(find: () => T | Promise<T>, limit = 60_000): Promise<NonNullable<T>> {
  const end = Date.now() + limit
  for (;;) {
    const found = await Promise.resolve()
      .then(find)
      .catch(() => null)
    if (found) return found
    if (Date.now() > end) throw new Error(`This never came true: ${find}`)
    await new Promise(resolve => setTimeout(resolve, 30))
  }
}
