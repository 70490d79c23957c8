import { ensurePackages, run } from './ensure.mjs'

ensurePackages()
run('npx', ['vite', ...process.argv.slice(2)])
