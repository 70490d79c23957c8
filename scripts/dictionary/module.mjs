/*
 * Turns the flat rows of a language into the source of its TypeScript module. The rows are nested
 * into one object, which codeOf writes out by recursion down to textCode for each string. The code
 * comes before the imports, as it shows which settings they must provide.
 */
import { settings } from './texts.mjs'

/** The language's module, before it is formatted. */
export function moduleOf(rows, language) {
  const sections = {}
  for (const { section, key, text } of rows) {
    // Keys of dbErrors stay whole even with points in them; elsewhere "a.b" becomes an object a
    // that holds b.
    const path = [section, ...(section === 'dbErrors' ? [key] : key.split('.'))]
    const last = path.pop()
    let record = sections
    for (const step of path) {
      record[step] ??= {}
      record = record[step]
    }
    record[last] = text
  }
  const code = codeOf(sections)
  const named = Object.values(settings).filter(name => code.includes(`\${${name}}`))
  // All others take their type from the Russian texts.
  const typed = language !== 'ru'
  return [
    named.length && "import { config } from '@/lib/config'",
    typed && "import type { UiDictionary } from './dictionary'",
    named.length && `\nconst { ${named.join(', ')} } = config`,
    `\nexport const ${language}${typed ? ': UiDictionary' : ''} = ${code}\n`,
  ]
    .filter(Boolean)
    .join('\n')
}

function codeOf(value) {
  if (typeof value === 'string') return textCode(value)
  const entries = Object.entries(value)
  // Lists are numbered from 1 in the names, so { 1: "x", 2: "y" } is written as ["x","y"].
  if (entries[0][0] === '1') return `[${entries.map(([, line]) => codeOf(line)).join(',')}]`
  return `{${entries.map(([key, entry]) => `${JSON.stringify(key)}: ${codeOf(entry)}`).join(',\n')}}`
}

function textCode(text) {
  const code = JSON.stringify(text)
  if (!/\$\{/.test(text)) return code
  // JSON's escapes hold in a template literal as well, but backticks need their own, and
  // ${APP_HOST} becomes ${appHost}.
  const filled = code
    .slice(1, -1)
    .replaceAll('`', '\\`')
    .replaceAll('\\"', '"')
    .replace(/\$\{(\w+)\}/g, (_, name) => `\${${settings[name]}}`)
  return `\`${filled}\``
}
