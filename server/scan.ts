// Looks for viruses in what was uploaded.
import { execFile } from 'node:child_process'
import { open, stat } from 'node:fs/promises'
import { Refusal } from './refusal'

/** The harmless file that all scanners agree to call a virus. Written out, it would have this file taken away. */
const testFile = Buffer.from(
  'WDVPIVAlQEFQWzRcUFpYNTQoUF4pN0NDKTd9JEVJQ0FSLVNUQU5EQVJELUFOVElWSVJVUy1URVNULUZJTEUhJEgrSCo=',
  'base64',
)
const longestTestFile = 128

async function isTestFile(path: string): Promise<boolean> {
  if ((await stat(path)).size > longestTestFile) return false
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(testFile.length), 0, testFile.length, 0)
    return buffer.equals(testFile)
  } finally {
    await file.close()
  }
}

/** The program gets the file's path and ends with 0 for a clean file and 1 for an infected one. */
export async function isInfected(path: string, program: string): Promise<boolean> {
  if (await isTestFile(path)) return true
  if (!program) return false
  const code = await new Promise(done => execFile(program, [path], error => done(error ? error.code : 0)))
  // What nobody has looked at goes to nobody.
  if (code !== 0 && code !== 1) throw new Refusal(503, { code: 'scan_failed' })
  return code === 1
}
