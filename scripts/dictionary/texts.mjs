import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'

const from = path => fileURLToPath(new URL(`../../${path}`, import.meta.url))

export const dictionaryPath = language => from(`interface/src/i18n/${language}.ts`)

/** Russian and English first, as translators read them. */
export const allLanguages = [
  ...new Set(['ru', 'en', ...readdirSync(from('interface/src/i18n')).flatMap(codeOfModule)]),
]

function codeOfModule(file) {
  return /^[a-z]{2}\.ts$/.test(file) ? [file.slice(0, 2)] : []
}

/** The settings of lib/config that texts name. */
export const settings = {
  APP_HOST: 'appHost',
  WEB_HOST: 'webHost',
  TG_HOST: 'telegramHost',
  RIGHTS_HOLDER: 'rightsHolder',
}

/** Every text of a language by its name, in order; none where the language has no module yet. */
export async function textsOf(language) {
  if (!existsSync(dictionaryPath(language))) return new Map()
  const { module } = await runnerImport(dictionaryPath(language), {
    configFile: false,
    plugins: [settingsByName],
  })
  return new Map(flat(module[language], ''))
}

/** The texts hold `${APP_HOST}`, whatever this machine's settings are. */
const settingsByName = {
  name: 'velmo-settings-by-name',
  enforce: 'pre',
  resolveId: id => (id === '@/lib/config' ? '\0settings' : undefined),
  load(id) {
    if (id !== '\0settings') return
    const named = Object.entries(settings).map(([name, key]) => [key, `\${${name}}`])
    return `export const config = ${JSON.stringify(Object.fromEntries(named))}`
  },
}

function flat(entries, prefix) {
  const first = Array.isArray(entries) ? 1 : 0
  return Object.entries(entries).flatMap(([key, value]) => {
    const name = prefix + (first ? Number(key) + first : key)
    return typeof value === 'string' ? [[name, value]] : flat(value, `${name}.`)
  })
}

/** A text's place in the tables, by its name. */
export function rowOf(name) {
  const [section, ...key] = name.split('.')
  return { name, section, key: key.join('.') }
}

export function readTable(table) {
  const [columns, ...lines] = table
    .trimEnd()
    .split(/\r?\n/)
    .map(line => line.split('\t'))
  const cell = (cells, column) => cells[columns.indexOf(column)] ?? ''
  const names = lines.map(cells => `${cell(cells, 'section')}.${cell(cells, 'key')}`)
  return {
    columns,
    names,
    textsOf: language =>
      lines.map((cells, at) => ({ name: names[at], text: cell(cells, language).replaceAll('\\n', '\n') })),
  }
}

/** Texts that a translation takes over letter by letter, whole or as a part. */
export function readGiven(language) {
  const [, ...lines] = readFileSync(from('scripts/dictionary/given.tsv'), 'utf8').trimEnd().split('\n')
  return lines
    .map(line => line.split('\t'))
    .filter(([code]) => code === language)
    .map(([, section, key, is, text]) => ({
      name: `${section}.${key}`,
      is,
      text: text.replaceAll('\\n', '\n'),
    }))
}
