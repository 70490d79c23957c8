import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { clearTimeout, setTimeout } from 'node:timers'

// biome-ignore lint/suspicious/noExplicitAny: the protocol's answers have a shape of their own each
type Answer = any
type Listener = (method: string, params: Answer, session: string | undefined) => void
type Waiting = { session?: string; resolve(answer: Answer): void; reject(error: Error): void }

const waiting = new Map<number, Waiting>()
const listeners = new Set<Listener>()
let browser: ChildProcess | null = null
let nextId = 0
let connect = (_: Writable) => {}
const connection = new Promise<Writable>(resolve => {
  connect = resolve
})

/** Starts the browser and speaks to it over its pipe (descriptors 3 and 4): no port that others could reach. */
export function startChromium(program: string, args: string[], onExit: () => void) {
  browser = spawn(program, ['--remote-debugging-pipe', ...args], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const output = browser.stdio[3] as Writable
  // A browser that ends first closes the pipe under a command.
  output.on('error', () => {})
  readMessages(browser.stdio[4] as Readable)
  browser.on('error', onExit)
  browser.on('exit', () => {
    forget(() => true, 'The browser has ended')
    onExit()
  })
  connect(output)
}

function readMessages(input: Readable) {
  let parts: Buffer[] = []
  input.on('data', (data: Buffer) => {
    let start = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...parts, data.subarray(start, end)]).toString()
      parts = []
      start = end + 1
      receive(JSON.parse(text))
    }
    if (start < data.length) parts.push(data.subarray(start))
  })
}

function receive({ id, error, result, method, params, sessionId }: Answer) {
  if (!id) {
    for (const listener of [...listeners]) listener(method, params, sessionId)
    return
  }
  const asked = waiting.get(id)
  waiting.delete(id)
  if (error) asked?.reject(new Error(error.message))
  else asked?.resolve(result)
}

/** Waits until the browser runs. */
export async function command(method: string, params: object = {}, session?: string): Promise<Answer> {
  const output = await connection
  nextId += 1
  const id = nextId
  return new Promise((resolve, reject) => {
    waiting.set(id, { session, resolve, reject })
    output.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`)
  })
}

/** For orders whose failure changes nothing, such as those to a page that is going away. */
export const order = (method: string, params?: object, session?: string) =>
  command(method, params, session).catch(() => {})

function forget(which: (asked: Waiting) => boolean, why: string) {
  for (const [id, asked] of waiting) {
    if (!which(asked)) continue
    waiting.delete(id)
    asked.reject(new Error(why))
  }
}

/** A dead page answers nothing that it was asked. */
export const forgetSession = (session: string) =>
  forget(asked => asked.session === session, 'The page has ended')

export function onBrowser(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Pages store what was typed last while they close, and the browser would end without waiting for them. */
async function pagesGone() {
  const isPage = ({ type }: Answer) => type === 'page'
  while ((await command('Target.getTargets')).targetInfos.some(isPage))
    await new Promise(resolve => setTimeout(resolve, 20))
}

/** Lets the browser write what its pages stored. */
export async function stopChromium() {
  const ended = browser
  if (!ended || ended.exitCode !== null) return
  const exit = new Promise(resolve => ended.once('exit', resolve))
  const limit = setTimeout(() => ended.kill('SIGKILL'), 5000)
  const pages = pagesGone().catch(() => {})
  await Promise.race([pages, new Promise(resolve => setTimeout(resolve, 2000))])
  order('Browser.close')
  await exit
  clearTimeout(limit)
}
