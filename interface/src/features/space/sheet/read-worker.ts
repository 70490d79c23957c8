import type { SheetPage } from './cells'
import { readFile } from './read-file'

export type Asked = { bytes: Uint8Array; name: string; locale?: string }
/** Without pages it can't be read, for the reason given. */
export type Told = { pages?: SheetPage[]; reason?: string }

addEventListener('message', ({ data }: MessageEvent<Asked>) => {
  let told: Told
  try {
    told = { pages: readFile(data.bytes, data.name, data.locale) }
  } catch (error) {
    told = { reason: String((error as Error).message) }
  }
  postMessage(told)
})
