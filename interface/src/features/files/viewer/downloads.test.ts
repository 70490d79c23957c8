/*
 * Checks that a file is fetched once for all who ask, that only the last one is kept, and that a
 * change of account ends and forgets everything. The downloads live in the module across tests, so
 * each test uses addresses of its own.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { passArea } from '@/lib/messenger/account-scope'
import { download, downloadedBytes } from './downloads'

const asked: { url: string; signal: AbortSignal; send: (text: string) => void }[] = []

beforeEach(() => {
  passArea('ann')
  asked.length = 0
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    // The body stays open until `send`, so a test can act while a download is still running.
    const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
    const writer = writable.getWriter()
    const send = (text: string) => {
      void writer.write(new TextEncoder().encode(text))
      void writer.close()
    }
    // A mocked fetch doesn't heed the signal by itself; breaking the stream makes the reader fail
    // as a real abort would.
    options!.signal!.addEventListener('abort', () => void writer.abort().catch(() => {}))
    asked.push({ url: String(url), signal: options!.signal!, send })
    // Each text sent below is three bytes long, to match.
    return new Response(readable, { headers: { 'content-length': '3' } })
  })
})
afterEach(() => void vi.restoreAllMocks())

const textOf = async ({ bytes }: ReturnType<typeof download>) => new TextDecoder().decode(await bytes)

it('asks once for a file, whatever its link says, and keeps the last one', async () => {
  // The key is the address up to "?", so both links share one download.
  const both = [download('https://e.x/a?token=1', 9), download('https://e.x/a?token=2', 9)]
  asked[0]!.send('one')
  expect(await Promise.all(both.map(textOf))).toEqual(['one', 'one'])
  expect(await textOf(download('https://e.x/a', 9))).toBe('one')
  expect(asked).toHaveLength(1)

  const other = download('https://e.x/b', 9)
  asked[1]!.send('two')
  await other.bytes
  // The second file has taken the only place of the first.
  expect([downloadedBytes('https://e.x/a'), downloadedBytes('https://e.x/b')?.length]).toEqual([undefined, 3])
  await expect(download('file:///etc/hosts', 9).bytes).rejects.toThrow('not_found')
})

it('leaves nothing of an account to the next one', async () => {
  const done = download('https://e.x/c', 9)
  asked[0]!.send('old')
  await done.bytes
  const late = download('https://e.x/d', 9)
  // Set up before the account changes, so the rejection finds a handler waiting.
  const end = expect(late.bytes).rejects.toThrow()
  passArea('bob')
  await end
  expect(asked[1]!.signal.aborted).toBe(true)
  expect([downloadedBytes('https://e.x/c'), downloadedBytes('https://e.x/d')]).toEqual([undefined, undefined])
})
