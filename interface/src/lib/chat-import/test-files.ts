/*
 * Helpers for tests: bytes from a text or a fixture, and a file in memory that logs its reads and
 * can pretend to be far larger than its content.
 */
import { readFileSync } from 'node:fs'
import type { ImportSource } from './records'

export const bytesOf = (text: string) => new Uint8Array(new TextEncoder().encode(text))

export const fixture = (name: string) =>
  new Uint8Array(readFileSync(new URL(`./fixtures/${name}`, import.meta.url)))

/** A picked file; `reads` notes what was asked of it. With a hole, that many bytes more stand at `at`. */
export function fileOf(content: Uint8Array<ArrayBuffer> | string, hole = { at: 0, size: 0 }) {
  const bytes = typeof content === 'string' ? bytesOf(content) : content
  const reads: [offset: number, length: number][] = []
  const size = bytes.length + hole.size
  const read: ImportSource['read'] = async (offset, length) => {
    reads.push([offset, length])
    const slice = new Uint8Array(Math.max(0, Math.min(length, size - offset)))
    const before = bytes.subarray(Math.min(offset, hole.at), hole.at)
    slice.set(before.subarray(0, slice.length))
    const after = hole.at + hole.size
    // With 'abcd' and a hole of 10 bytes at 2, a read of 13 bytes from 1 puts 'b' at 0, leaves ten
    // zeros and skips 11 places to put 'cd' at the end.
    const skipped = Math.max(0, after - offset)
    if (skipped < slice.length)
      slice.set(bytes.subarray(offset + skipped - hole.size).subarray(0, slice.length - skipped), skipped)
    return slice
  }
  return { size, reads, read }
}
