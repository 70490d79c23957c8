// npm test              everything
// npm test -- chat      the tests of a folder or word: of the interface, the server and the app in a browser
import { basename } from 'node:path'
import { ensurePostgres, ensureStickerTools } from '../server/ensure.mjs'
import { ensureChromium, ensurePackages, run } from './ensure.mjs'

ensurePackages()
ensureChromium()
ensurePostgres()
ensureStickerTools()

const built = {
  'The interface builds': ['vite', 'build', '--logLevel', 'warn'],
  'The interface for the server builds': ['vite', 'build', '--mode', 'online', '--logLevel', 'warn'],
}
const words = process.argv.slice(2)
// A feature's test in the browser has its folder's name.
const places = words.flatMap(word => (word.includes('/') ? [word, `tests/${basename(word)}`] : word))

const steps = words.length
  ? { ...built, [`Tests of ${words.join(' ')}`]: ['vitest', 'run', ...places] }
  : {
      Types: ['tsc', '--noEmit'],
      'Style and layers': ['biome', 'check', '--diagnostic-level=error'],
      ...built,
      Units: ['vitest', 'run', '--project', 'unit'],
      'The app in a browser': ['vitest', 'run', '--project', 'browser'],
    }

for (const [name, command] of Object.entries(steps)) {
  console.log(`\n— ${name}`)
  run('npx', command)
}
