import { ensurePostgres } from '../server/ensure.mjs'
import { ensureChromium, ensurePackages, run } from './ensure.mjs'

ensurePackages()
ensureChromium()
ensurePostgres()

const steps = {
  Types: ['tsc', '--noEmit'],
  'Style and layers': ['biome', 'check', '--diagnostic-level=error'],
  'The interface builds': ['vite', 'build', '--logLevel', 'warn'],
  'The interface for the server builds': ['vite', 'build', '--mode', 'online', '--logLevel', 'warn'],
  Units: ['vitest', 'run', '--project', 'unit'],
  'The app in a browser': ['vitest', 'run', '--project', 'browser'],
}

for (const [name, command] of Object.entries(steps)) {
  console.log(`\n— ${name}`)
  run('npx', command)
}
