// npm test              everything
// npm test -- chat      the tests of a folder or word: of the interface, the server and the app in a browser
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, relative } from 'node:path'
import { ensurePostgres, ensureStickerTools } from '../server/ensure.mjs'
import { build, ensureChromium, ensurePackages, ensureUnix, root, run, runTool } from './ensure.mjs'

ensureUnix()
ensurePackages()
ensureChromium()
ensurePostgres()
ensureStickerTools()

const folder = mkdtempSync(join(tmpdir(), 'velmo-tests-'))
const secondTries = join(folder, 'second-tries')
writeFileSync(secondTries, '')
process.env.VELMO_SECOND_TRIES = secondTries
process.on('exit', () => {
  const tests = readFileSync(secondTries, 'utf8')
  if (tests) console.log(`\n— Passed only at another try\n${tests}`)
  rmSync(folder, { recursive: true })
})

const built = {
  'The interface builds': () => build(),
  'The interface for the server builds': () => build('--mode', 'online'),
  'The interface with a scripted backend builds': () => {
    process.env.VELMO_SCRIPTED = join(folder, 'scripted')
    build('--config', 'tests/scripted/vite.config.ts', '--outDir', process.env.VELMO_SCRIPTED)
  },
}
const reporters = ['--reporter=default', '--reporter=./scripts/second-tries.ts']
const words = process.argv.slice(2)
// A feature's test in the browser has its folder's name.
const places = words.flatMap(word => (word.includes('/') ? [word, `tests/${basename(word)}`] : word))

const steps = words.length
  ? { ...built, [`Tests of ${words.join(' ')}`]: () => run('vitest', ['run', ...places, ...reporters]) }
  : {
      Types: () => run('tsc', ['--noEmit']),
      'Style and layers': () => run('biome', ['check', '--diagnostic-level=error']),
      ...built,
      Units: () => testOf('unit', 'heavy'),
      'The app in a browser': () => testOf('browser'),
    }

for (const [name, step] of Object.entries(steps)) {
  console.log(`\n— ${name}`)
  step()
}

/** What is late on a busy machine passes alone and with a server of its own; a fault fails again. */
function testOf(...projects) {
  const report = join(folder, `${projects[0]}.json`)
  const tests = ['run', ...projects.flatMap(name => ['--project', name]), ...reporters]
  const { status } = runTool('vitest', [...tests, '--reporter=json', `--outputFile.json=${report}`])
  if (status === 0) return
  const { testResults } = JSON.parse(readFileSync(report, 'utf8'))
  const failed = testResults.filter(file => file.status === 'failed').map(file => file.name)
  // Many at once are no accident, and an error outside of all files has none to run again.
  if (!failed.length || failed.length > 5) process.exit(status || 1)
  console.log('\n— Once more, alone')
  run('vitest', [...tests, '--maxWorkers=1', ...failed])
  appendFileSync(secondTries, failed.map(file => `${relative(root, file)}, alone\n`).join(''))
}
