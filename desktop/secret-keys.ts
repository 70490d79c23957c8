import { open, readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { onceFree } from './once-free'
import type { Shell } from './shell'

const SECRET_NAME = /^velmo\.secret-vault\.v1\.[A-Za-z0-9._-]{1,80}$/
/** 32 bytes in base64. */
const SECRET_VALUE = /^[A-Za-z0-9+/]{43}=$/

type Entries = Record<string, unknown>

/** The accounts' vault keys, encrypted by the system. Every refusal is an ordinary answer, and nothing is logged. */
export function createSecretKeys({ host }: Pick<Shell, 'host'>) {
  const { app, safeStorage } = host
  const file = () => join(app.getPath('userData'), 'secret-keys.json')

  /** Throws when the file is there but can't be read: taking it for empty would cost every account its key. */
  async function read(): Promise<Entries> {
    const text = await readFile(file(), 'utf8').catch(error => {
      if (error.code === 'ENOENT') return ''
      throw error
    })
    try {
      const entries = JSON.parse(text)
      return entries && typeof entries === 'object' && !Array.isArray(entries) ? entries : {}
    } catch {
      return {}
    }
  }

  /** The old file stays whole until the new one is on the disk. */
  async function write(entries: Entries) {
    const fresh = `${file()}.new`
    const handle = await open(fresh, 'w', 0o600)
    try {
      await handle.writeFile(JSON.stringify(entries))
      await handle.sync()
    } finally {
      await handle.close()
    }
    await onceFree(() => rename(fresh, file()))
  }

  async function seal(entries: Entries, name: unknown, value: string) {
    const sealed = await safeStorage.encryptStringAsync(value)
    await write({ ...entries, [String(name)]: sealed.toString('base64') })
  }

  // One at a time, so that none reads between another's read and write.
  let last: Promise<unknown> = Promise.resolve()
  function inTurn<T>(refusal: T, run: () => Promise<T>): Promise<T> {
    const turn = last.then(run).catch(() => refusal)
    last = turn
    return turn
  }

  return {
    get: (name: unknown) =>
      inTurn<string | null>(null, async () => {
        if (!SECRET_NAME.test(String(name)) || !(await safeStorage.isAsyncEncryptionAvailable())) return null
        const entries = await read()
        const entry = entries[String(name)]
        if (typeof entry !== 'string') return null
        const { result, shouldReEncrypt } = await safeStorage.decryptStringAsync(Buffer.from(entry, 'base64'))
        if (!SECRET_VALUE.test(result)) return null
        // The system has a new key and may forget the old one.
        if (shouldReEncrypt) await seal(entries, name, result).catch(() => {})
        return result
      }),

    set: (name: unknown, value: unknown) =>
      inTurn(false, async () => {
        if (!SECRET_NAME.test(String(name)) || !SECRET_VALUE.test(String(value))) return false
        if (!(await safeStorage.isAsyncEncryptionAvailable())) return false
        await seal(await read(), name, String(value))
        return true
      }),

    remove: (name: unknown) =>
      inTurn(undefined, async () => {
        if (!SECRET_NAME.test(String(name))) return
        const { [String(name)]: _, ...others } = await read()
        await write(others)
      }),
  }
}
