// Prints the measurements of every *.bench.ts, or of those whose path holds one of the given words.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { ensurePostgres } from '../server/ensure.mjs'
import { build, ensureChromium, ensurePackages, ensureUnix, root } from './ensure.mjs'

// The system is checked first, so that Windows gets its message about WSL before any other
// preparation.
ensureUnix()
ensurePackages()
ensureChromium()
ensurePostgres()
build()

const words = process.argv.slice(2)
const files = ['interface/bench', 'server/bench', 'desktop/bench']
  .flatMap(folder => {
    // A folder that can't be read, such as a missing one, counts as empty.
    try {
      return readdirSync(join(root, folder)).map(file => `${folder}/${file}`)
    } catch {
      return []
    }
  })
  .filter(file => file.endsWith('.bench.ts') && (!words.length || words.some(word => file.includes(word))))

/**
 * Imported only now, because a static import would be resolved before ensurePackages has run.
 */
const { createServer } = await import('vite')
/**
 * In middleware mode Vite opens no port of its own; it serves here to load the TypeScript files.
 */
const vite = await createServer({
  configFile: join(root, 'vite.config.ts'),
  server: { middlewareMode: true },
  appType: 'custom',
  logLevel: 'error',
})
let failed = false
for (const file of files) {
  console.log(`\n${file}`)
  try {
    const { default: measure } = await vite.ssrLoadModule(join(root, file))
    for (const { name, value, unit } of await measure()) {
      console.log(`  ${name.padEnd(60)} ${String(Math.round(value * 100) / 100).padStart(10)} ${unit}`)
    }
  } catch (error) {
    // One failed bench doesn't keep the others from running, but the script then ends with code 1.
    failed = true
    console.error(error)
  }
}
await vite.close()
process.exit(failed ? 1 : 0)
