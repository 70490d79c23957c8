// node scripts/dictionary.mjs write TABLE LANGUAGE   a table for the translator, for example kazakh.tsv kk
// node scripts/dictionary.mjs read TABLE LANGUAGE    makes interface/src/i18n/LANGUAGE.ts of the table
//
// The table's columns are parted by tabs. Its first line names them: `section`, `key` and the language's code are
// read, others don't matter. In a key a point leads into a nested record, a number is a line of a list; `\n` is a
// line break and ${APP_HOST} a setting of lib/config. scripts/dictionary/given.tsv holds texts that stand as they are.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { faultsOf, worthALook } from './dictionary/faults.mjs'
import { moduleOf } from './dictionary/module.mjs'
import { dictionaryPath, readGiven, readTable, textsOf } from './dictionary/texts.mjs'

const commands = { write: writeForTranslator, read: readFromTranslator }

const [command, path, language] = process.argv.slice(2)
if (!commands[command] || !path || !/^[a-z]{2}$/.test(language ?? '')) {
  stop(['Usage: node scripts/dictionary.mjs write|read TABLE LANGUAGE, for example read kazakh.tsv kk'])
}
await commands[command]()

/** What stands already, or is given, is filled in: after new texts only their lines are empty. */
async function writeForTranslator() {
  const [russian, english, present] = await Promise.all(['ru', 'en', language].map(textsOf))
  const given = new Map(
    readGiven(language)
      .filter(each => each.is === 'whole')
      .map(each => [each.name, each.text]),
  )
  const lines = [...russian].map(([name, text]) => {
    const [section, ...key] = name.split('.')
    const own = given.get(name) ?? present.get(name) ?? ''
    const cells = [text, english.get(name), own].map(cell => cell.replaceAll('\n', '\\n'))
    return [section, key.join('.'), ...cells].join('\t')
  })
  writeFileSync(path, `${[['section', 'key', 'ru', 'en', language].join('\t'), ...lines].join('\n')}\n`)
}

async function readFromTranslator() {
  const { rows, missing } = readTable(readFileSync(path, 'utf8'), language)
  stop(missing.map(name => `${path} has no column "${name}"`))
  const [russian, english] = await Promise.all(['ru', 'en'].map(textsOf))
  const sources = { language, russian, english, given: readGiven(language) }
  stop(faultsOf(rows, sources))
  const out = dictionaryPath(language)
  writeFileSync(out, moduleOf(rows, language))
  execFileSync('npx', ['biome', 'check', '--write', out], { stdio: 'inherit' })
  const doubtful = worthALook(rows, sources)
  if (doubtful.length) console.log(`Worth a look:\n${doubtful.join('\n')}`)
}

function stop(faults) {
  if (faults.length === 0) return
  console.error(faults.join('\n'))
  process.exit(1)
}
