// Imports the archive that the command line names, and prints what that took.
import { openSync, readSync, statSync } from 'node:fs'
import { performance } from 'node:perf_hooks'
import { en } from '@/i18n/en'
import { archiveFromFile, openArchive } from '@/lib/chat-import/archive'
import { planRows } from '@/lib/chat-import/plan'
import type { ImportSource } from '@/lib/chat-import/records'

function fileAt(path: string): ImportSource {
  const file = openSync(path, 'r')
  const { size } = statSync(path)
  return {
    size,
    read: async (offset, length) => {
      // Cut off at the end of the file: with a size of 100, asking for 20 bytes at 90 gives 10.
      const bytes = new Uint8Array(Math.min(length, size - offset))
      readSync(file, bytes, 0, bytes.length, offset)
      return bytes
    },
  }
}

const start = performance.now()
const opened = await openArchive(await archiveFromFile('chat.zip', fileAt(process.argv[2]!)))
if (opened.kind !== 'chat') throw new Error('Several chats')
const parsed = performance.now()
/**
 * The rows are wanted for their count, by which the caller checks the import.
 */
const rows = planRows(opened.chat, 'Anna', en.chatImport.stub).length
const planned = performance.now()
/**
 * Node gives the peak in kilobytes, so this is in megabytes.
 */
const memory = process.resourceUsage().maxRSS / 1024
// The caller parses the whole output as JSON, so nothing else may be printed.
console.log(JSON.stringify({ rows, open: parsed - start, plan: planned - parsed, memory }))
