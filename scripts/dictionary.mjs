// node scripts/dictionary.mjs write TABLE            a table of the texts that any language lacks, a column for each
// node scripts/dictionary.mjs read TABLE             puts a table's texts into the dictionaries of all languages
// node scripts/dictionary.mjs write TABLE LANGUAGE   all texts of one language for its translator, as kazakh.tsv kk
// node scripts/dictionary.mjs read TABLE LANGUAGE
//
// A line with a new key adds a text; what isn't in the table, or is empty there, stays as it is.
// The table's columns are parted by tabs. Its first line names them: `section`, `key` and languages' codes are
// read, others don't matter. In a key a point leads into a nested record, a number is a line of a list; `\n` is a
// line break and ${APP_HOST} a setting of lib/config. scripts/dictionary/given.tsv holds texts that stand as they are.
import { readFileSync, writeFileSync } from 'node:fs'
import { faultsOf, worthALook } from './dictionary/faults.mjs'
import { moduleOf } from './dictionary/module.mjs'
import { allLanguages, dictionaryPath, readGiven, readTable, rowOf, textsOf } from './dictionary/texts.mjs'
import { run } from './ensure.mjs'

const commands = { write, read }

const [command, path, language] = process.argv.slice(2)
if (!commands[command] || !path || !(language === undefined || /^[a-z]{2}$/.test(language))) {
  stop(['Usage: node scripts/dictionary.mjs write|read TABLE [LANGUAGE], for example write new.tsv'])
}
const languages = language ? [language] : allLanguages
const columns = [...new Set(['ru', 'en', ...languages])]
const texts = new Map(await Promise.all(columns.map(async code => [code, await textsOf(code)])))
await commands[command]()

/** What stands already, or is given, is filled in. */
function write() {
  for (const code of languages) {
    for (const { name, is, text } of readGiven(code)) if (is === 'whole') texts.get(code).set(name, text)
  }
  const names = [...new Set(columns.flatMap(code => [...texts.get(code).keys()]))]
  const wanted = language ? names : names.filter(name => columns.some(code => !texts.get(code).has(name)))
  const lines = wanted.map(name => {
    const { section, key } = rowOf(name)
    const cells = columns.map(code => (texts.get(code).get(name) ?? '').replaceAll('\n', '\\n'))
    return [section, key, ...cells].join('\t')
  })
  writeFileSync(path, `${[['section', 'key', ...columns].join('\t'), ...lines].join('\n')}\n`)
}

function read() {
  const table = readTable(readFileSync(path, 'utf8'))
  const needed = ['section', 'key', ...(language ? [language] : [])]
  stop(needed.filter(name => !table.columns.includes(name)).map(name => `${path} has no column "${name}"`))

  for (const code of languages) {
    for (const { name, text } of table.textsOf(code)) if (text.trim()) texts.get(code).set(name, text)
  }
  const [russian, english] = [texts.get('ru'), texts.get('en')]
  const read = languages.map(code => {
    const own = texts.get(code)
    // All languages hold their texts in the order of the Russian ones.
    const names = new Set([...russian.keys(), ...own.keys(), ...table.names])
    const rows = [...names].map(name => ({ ...rowOf(name), text: own.get(name) ?? '' }))
    return { code, rows, sources: { language: code, russian, english, given: readGiven(code) } }
  })
  const inLanguage = code => line => `${code}: ${line}`
  stop(read.flatMap(({ code, rows, sources }) => faultsOf(rows, sources).map(inLanguage(code))))

  for (const { code, rows } of read) writeFileSync(dictionaryPath(code), moduleOf(rows, code))
  const written = languages.map(dictionaryPath)
  run('biome', ['check', '--write', ...written])
  const doubtful = read.flatMap(({ code, rows, sources }) =>
    worthALook(rows, sources, table.names).map(inLanguage(code)),
  )
  if (doubtful.length) console.log(`Worth a look:\n${doubtful.join('\n')}`)
}

function stop(faults) {
  if (faults.length === 0) return
  console.error(faults.join('\n'))
  process.exit(1)
}
