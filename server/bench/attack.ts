import { fork } from 'node:child_process'
import { join } from 'node:path'
import { root } from '../../scripts/ensure.mjs'
import type { Somebody, TestServer } from '../testing'

/** In a process of its own, or its work and memory would count as the server's. Answers how much was sent. */
export function attack(
  server: TestServer,
  name: string,
  { token }: Pick<Somebody, 'token'>,
  given?: unknown,
  ms = 5000,
) {
  const asked = JSON.stringify({ attack: name, url: server.url, token, given, ms })
  const child = fork(join(root, 'server/bench/attacks.mjs'), [asked])
  return new Promise<number>((resolve, reject) => {
    child.once('message', sent => resolve(Number(sent)))
    child.once('exit', code => code && reject(new Error(`"${name}" ended with ${code}`)))
  })
}
