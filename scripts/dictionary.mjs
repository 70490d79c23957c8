// node scripts/dictionary.mjs TABLE LANGUAGE
//
// Writes interface/src/i18n/LANGUAGE.ts from a table whose columns are parted by tabs. Its first line names
// them: `section`, `key` and the language's code, others don't matter. In a key a point leads into a nested
// record, a number is a line of a list; `\n` is a line break and ${APP_HOST} a setting of lib/config.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'

const from = path => fileURLToPath(new URL(`../${path}`, import.meta.url))
const SETTINGS = {
  APP_HOST: 'appHost',
  WEB_HOST: 'webHost',
  TG_HOST: 'telegramHost',
  RIGHTS_HOLDER: 'rightsHolder',
}

const [table, language] = process.argv.slice(2)
if (!table || !/^[a-z]{2}$/.test(language ?? '')) {
  fail(['Usage: node scripts/dictionary.mjs TABLE LANGUAGE, for example kazakh.tsv kk'])
}

const rows = readTable(table, language)
fail(await faultsOf(rows))
const out = from(`interface/src/i18n/${language}.ts`)
writeFileSync(out, moduleOf(rows))
execFileSync('npx', ['biome', 'check', '--write', out], { cwd: from(''), stdio: 'inherit' })

function readTable(path, language) {
  const [head, ...lines] = readFileSync(path, 'utf8').trimEnd().split('\n')
  const columns = head.split('\t')
  const missing = ['section', 'key', language].filter(name => !columns.includes(name))
  fail(missing.map(name => `${path} has no column "${name}"`))
  return lines.map(line => {
    const cells = line.split('\t')
    const cell = name => cells[columns.indexOf(name)] ?? ''
    return { section: cell('section'), key: cell('key'), text: cell(language).replaceAll('\\n', '\n') }
  })
}

async function faultsOf(rows) {
  const faults = rows.filter(row => !row.text).map(row => `no text: ${nameOf(row)}`)
  const names = rows.map(nameOf)
  faults.push(...names.filter((name, at) => names.indexOf(name) !== at).map(name => `double: ${name}`))
  if (language === 'ru') return faults
  const russian = await russianNames()
  faults.push(...names.filter(name => !russian.includes(name)).map(name => `unknown: ${name}`))
  faults.push(...russian.filter(name => !names.includes(name)).map(name => `missing: ${name}`))
  return faults
}

async function russianNames() {
  const { module } = await runnerImport(from('interface/src/i18n/ru.ts'), {
    resolve: { alias: { '@': from('interface/src') } },
  })
  return Object.entries(module.ru).flatMap(([section, entries]) => namesIn(entries, `${section}.`))
}

function namesIn(entries, prefix) {
  const first = Array.isArray(entries) ? 1 : 0
  return Object.entries(entries).flatMap(([key, value]) => {
    const name = prefix + (first ? Number(key) + first : key)
    return typeof value === 'string' ? [name] : namesIn(value, `${name}.`)
  })
}

function nameOf({ section, key }) {
  return `${section}.${key}`
}

function moduleOf(rows) {
  const sections = {}
  for (const { section, key, text } of rows) {
    const path = [section, ...(section === 'dbErrors' ? [key] : key.split('.'))]
    const last = path.pop()
    let record = sections
    for (const step of path) {
      record[step] ??= {}
      record = record[step]
    }
    record[last] = text
  }
  const russian = language === 'ru'
  return `import { config } from '@/lib/config'
${russian ? '' : "import type { UiDictionary } from './dictionary'"}

const { appHost, webHost, telegramHost, rightsHolder } = config

export const ${language}${russian ? '' : ': UiDictionary'} = ${codeOf(sections)}
`
}

function codeOf(value) {
  if (typeof value === 'string') return textCode(value)
  const entries = Object.entries(value)
  if (entries[0][0] === '1') return `[${entries.map(([, line]) => codeOf(line)).join(',')}]`
  return `{${entries.map(([key, entry]) => `${JSON.stringify(key)}: ${codeOf(entry)}`).join(',\n')}}`
}

function textCode(text) {
  const code = JSON.stringify(text)
  if (!/\$\{/.test(text)) return code
  const filled = code
    .slice(1, -1)
    .replaceAll('`', '\\`')
    .replace(/\$\{(\w+)\}/g, (_, name) => `\${${SETTINGS[name] ?? fail([`unknown setting: ${name}`])}}`)
  return `\`${filled}\``
}

function fail(faults) {
  if (faults.length === 0) return
  console.error(faults.slice(0, 20).join('\n'))
  if (faults.length > 20) console.error(`and ${faults.length - 20} more`)
  process.exit(1)
}
