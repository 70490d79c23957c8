/*
 * Seals or opens one file per message and answers under the same `id`, by which the asker tells
 * its answer from others.
 */
import { openFile, type SealedFile, sealFile } from './sealed-file'

type Bytes = Uint8Array<ArrayBuffer>
export type Asked = { id: number } & ({ seal: Bytes } | { open: Bytes; key: string; nonce: string })
/** Without a result: the file can't be opened. */
export type Told = { id: number; sealed?: SealedFile; opened?: Bytes }

function work(asked: Asked): Omit<Told, 'id'> {
  if ('seal' in asked) return { sealed: sealFile(asked.seal) }
  return { opened: openFile(asked.open, asked.key, asked.nonce) }
}

addEventListener('message', ({ data }: MessageEvent<Asked>) => {
  // Stays empty when `work` throws, so the answer then carries the id alone.
  let done: Omit<Told, 'id'> = {}
  try {
    done = work(data)
  } catch {}
  const bytes = done.sealed?.data ?? done.opened
  // The buffer is moved rather than copied, and is unusable here afterwards.
  postMessage({ id: data.id, ...done } satisfies Told, { transfer: bytes ? [bytes.buffer] : [] })
})
