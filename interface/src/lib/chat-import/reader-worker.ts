/*
 * The worker's end of the reader: the first message creates it, each later one calls a method by
 * name and is answered under the same id.
 */
import { createExportReader, type ExportReader } from './export-reader'
import type { PickedExport } from './pick'

export type Asked = { picked: PickedExport } | { id: number; name: keyof ExportReader; args: unknown[] }
export type Told = { id: number; answer?: unknown; failure?: { message: string; code?: string } }

let reader: ExportReader

addEventListener('message', async ({ data }: MessageEvent<Asked>) => {
  if ('picked' in data) {
    reader = createExportReader(data.picked)
    return
  }
  const { id, name, args } = data
  const run = reader[name] as (...args: unknown[]) => Promise<unknown>
  const told: Told = await run(...args).then(
    answer => ({ id, answer }),
    // An error that is copied over loses its code.
    (error: Error & { code?: string }) => ({ id, failure: { message: error.message, code: error.code } }),
  )
  const { answer } = told
  // Bytes are handed over, not copied; their buffer can't be used in the worker afterwards.
  postMessage(told, { transfer: answer instanceof Uint8Array ? [answer.buffer] : [] })
})
