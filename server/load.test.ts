/*
 * Starts a whole test server through `load` and asks it over HTTP for passkey options, which is
 * answered only if the loader still works after `load` has returned.
 */
import { expect, test } from 'vitest'
import { load } from './load.mjs'

test('a server that was started from its source answers what loads with its first use', async () => {
  const { startTestServer } = (await load('server/testing.ts')) as typeof import('./testing')
  const server = await startTestServer()
  const answer = await fetch(`${server.url}/sb/auth/v1/passkeys/authentication/options`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${server.key}` },
    body: '{}',
  })
  expect(answer.status).toBe(200)
  await server.close()
})
