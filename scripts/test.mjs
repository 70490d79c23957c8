// npm test              everything
// npm test -- chat      the tests of a folder or word: of the interface, the server and the app in a browser
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { ensurePostgres, ensureStickerTools } from '../server/ensure.mjs'
import { build, ensureChromium, ensurePackages, ensureUnix, run, runTool } from './ensure.mjs'

ensureUnix()
ensurePackages()
ensureChromium()
ensurePostgres()
ensureStickerTools()

const built = {
  'The interface builds': () => build(),
  'The interface for the server builds': () => build('--mode', 'online'),
}
const words = process.argv.slice(2)
// A feature's test in the browser has its folder's name.
const places = words.flatMap(word => (word.includes('/') ? [word, `tests/${basename(word)}`] : word))

const steps = words.length
  ? { ...built, [`Tests of ${words.join(' ')}`]: () => run('vitest', ['run', ...places]) }
  : {
      Types: () => run('tsc', ['--noEmit']),
      'Style and layers': () => run('biome', ['check', '--diagnostic-level=error']),
      ...built,
      Units: () => testOf('unit'),
      'The app in a browser': () => testOf('browser'),
    }

for (const [name, step] of Object.entries(steps)) {
  console.log(`\n— ${name}`)
  step()
}

/** What is late on a busy machine passes alone and with a server of its own; a fault fails again. */
function testOf(project) {
  const report = join(mkdtempSync(join(tmpdir(), 'velmo-tests-')), 'report.json')
  const tests = ['run', '--project', project]
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const { status } = runTool('vitest', [...tests, ...reporters])
  if (status === 0) return
  const { testResults } = JSON.parse(readFileSync(report, 'utf8'))
  const failed = testResults.filter(file => file.status === 'failed').map(file => file.name)
  // Many at once are no accident, and an error outside of all files has none to run again.
  if (!failed.length || failed.length > 5) process.exit(status || 1)
  console.log('\n— Once more, alone')
  run('vitest', [...tests, '--maxWorkers=1', ...failed])
}
