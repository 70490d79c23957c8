import { ensurePackages, run } from '../scripts/ensure.mjs'

ensurePackages()
run('npx', ['vite', 'build', '--logLevel', 'warn'])
run(process.execPath, ['desktop/build.mjs'])
await import('./host/run.mjs')
