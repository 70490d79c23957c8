/*
 * Measures the import of WhatsApp chats: a large archive for time and memory, then texts made to
 * provoke slow patterns. The archive is built in a temporary folder and read by a bundled script
 * in a separate Node process, which answers with JSON. The hostile texts are parsed right here,
 * once each.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { fileURLToPath } from 'node:url'
import { strToU8, zipSync } from 'fflate'
import { build } from 'vite'
import { parseWhatsApp } from '@/lib/chat-import/whatsapp'

/**
 * The imported rows are checked against this number, and the label in the results spells it out as
 * well.
 */
const MESSAGES = 500_000
const HEAD = '12/01/2020, 10:00 - Anna: '
const SIZE = 1_000_000

const two = (value: number) => String(value).padStart(2, '0')

function longChat(): string {
  const said = [
    'ok',
    'Привет, как дела?',
    'See you at seven: I’ll bring the tickets, the cake and all that is left 😀',
    'Нет\nЛучше завтра, часов в 8',
  ]
  // Every fourth message has a line break in it, so the text has more lines than messages and the
  // parser must join them again.
  return Array.from({ length: MESSAGES }, (_, n) => {
    // `Date` carries the surplus minutes over into hours and days. The last message, at almost 2.5
    // million minutes, falls more than four years after the first.
    const at = new Date(2015, 0, 1, 8, 5 * n)
    const day = `${two(at.getDate())}/${two(at.getMonth() + 1)}/${at.getFullYear()}`
    // The number makes the texts differ: n = 1 gives 654435761. The largest product is about
    // 1.3e15, which a double still holds exactly.
    const text = `${said[n % said.length]} ${(n * 2654435761) % 1e9}`
    return `${day}, ${two(at.getHours())}:${two(at.getMinutes())} - ${n % 3 ? 'Anna' : 'Борис'}: ${text}`
  }).join('\n')
}

/** Lines that a careless pattern reads for minutes. */
const hostile: Record<string, string> = {
  'blanks before a last letter': `${HEAD}${' '.repeat(SIZE)}x`,
  'blanks before an edit note': `${HEAD}x${' '.repeat(SIZE)}<This message was edited`,
  'blanks in a date': `${HEAD}x\n12/01/2020, 10:00${' '.repeat(SIZE)}a`,
  'attachments that never end': HEAD + 'a.jpg  ('.repeat(SIZE / 8),
  'empty lines': HEAD + '\n'.repeat(SIZE),
}

/** In a process of its own, whose memory nothing else has used. */
async function importAlone() {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-import-'))
  try {
    const archive = join(folder, 'chat.zip')
    writeFileSync(archive, zipSync({ '_chat.txt': strToU8(longChat()) }))
    // Bundling resolves the `@` alias and turns the TypeScript into a module that plain Node can
    // run. `emptyOutDir` is off because the archive already lies in that folder.
    await build({
      configFile: false,
      logLevel: 'error',
      resolve: { alias: { '@': fileURLToPath(new URL('../src', import.meta.url)) } },
      build: {
        ssr: fileURLToPath(new URL('./import-chat.ts', import.meta.url)),
        outDir: folder,
        emptyOutDir: false,
        rolldownOptions: { output: { entryFileNames: 'import-chat.mjs' } },
      },
    })
    const told = execFileSync(process.execPath, [join(folder, 'import-chat.mjs'), archive], {
      encoding: 'utf8',
    })
    const result: { rows: number; open: number; plan: number; memory: number } = JSON.parse(told)
    // A wrong parse could be a quick one, so its times must not count.
    if (result.rows !== MESSAGES) throw new Error(`${result.rows} rows`)
    return result
  } finally {
    // Runs after a failed build or import too, so no large archive stays behind.
    rmSync(folder, { recursive: true })
  }
}

export default async function measure() {
  const { open, plan, memory } = await importAlone()
  const rows = [
    { name: 'open and parse an archive with 500,000 messages', value: open, unit: 'ms' },
    { name: 'plan their rows', value: plan, unit: 'ms' },
    { name: 'highest memory use meanwhile', value: memory, unit: 'MB' },
  ]
  for (const [name, text] of Object.entries(hostile)) {
    const start = performance.now()
    parseWhatsApp(text)
    rows.push({ name: `1 MB of ${name}`, value: performance.now() - start, unit: 'ms' })
  }
  return rows
}
