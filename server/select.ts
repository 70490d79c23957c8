// Turns the client library's select lists and filters into SQL: names only from the catalogue, values only as
// parameters.
import type { Catalog, Relation, Table } from './catalog'
import { refuse } from './refusal'

type Item = { name: string; alias?: string; hint?: string; inner?: boolean; items?: Item[] }

const quote = (name: string) => `"${name.replaceAll('"', '""')}"`

export { quote }

const unreadable = (text: string) => refuse(400, 'PGRST100', `failed to parse "${text}"`)

/** Splits at commas outside brackets and quotes. */
function split(text: string): string[] {
  const parts: string[] = []
  let depth = 0
  let quoted = false
  let start = 0
  for (let at = 0; at < text.length; at++) {
    const letter = text[at]
    if (letter === '\\') at++
    else if (letter === '"') quoted = !quoted
    else if (quoted) continue
    else if (letter === '(') depth++
    else if (letter === ')') depth--
    else if (letter === ',' && depth === 0) {
      parts.push(text.slice(start, at))
      start = at + 1
    }
  }
  if (depth || quoted) throw unreadable(text)
  return [...parts, text.slice(start)].map(part => part.trim()).filter(Boolean)
}

const unquoted = (value: string) =>
  value.startsWith('"') && value.endsWith('"') ? value.slice(1, -1).replace(/\\(.)/gs, '$1') : value

const itemForm = /^(?:(\w+):)?(\w+|\*)((?:!\w+)*)(?:\((.*)\))?$/s

/** How deep a request may embed one table in another. */
const deepest = 3
/** How deep conditions may stand in each other: each bracket is read once for all around it. */
const deepestTest = 5

function parse(select: string, depth = 0): Item[] {
  if (depth > deepest) throw refuse(400, 'PGRST100', `Embed at most ${deepest} tables in each other`)
  return split(select).map(text => {
    const match = itemForm.exec(text)
    if (!match) throw unreadable(text)
    const [, alias, name, marks, inside] = match
    const hints = marks!.split('!').slice(1)
    return {
      name: name!,
      alias,
      inner: hints.includes('inner'),
      hint: hints.find(hint => hint !== 'inner' && hint !== 'left'),
      items: inside === undefined ? undefined : parse(inside, depth + 1),
    }
  })
}

export function findTable(catalog: Catalog, name: string): Table {
  const table = catalog.tables.get(name)
  if (!table) throw refuse(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`)
  return table
}

function columnType(table: Table, column: string): string {
  const type = table.columns.get(column)
  if (!type) throw refuse(400, '42703', `column ${table.name}.${column} does not exist`)
  return type
}

/** The relation from a table to what an item names: another table, or a column that leads to one. */
function findRelation(catalog: Catalog, table: Table, { name, hint }: Item) {
  const out = catalog.relations.filter(
    relation =>
      relation.table === table.name &&
      (relation.column === name || (relation.target === name && (!hint || hint === relation.column))),
  )
  const back = catalog.relations.filter(
    relation =>
      relation.target === table.name && relation.table === name && (!hint || hint === relation.column),
  )
  const found: { relation: Relation; outward: boolean }[] = [
    ...out.map(relation => ({ relation, outward: true })),
    ...(out.some(({ column }) => column === name) ? [] : back).map(relation => ({
      relation,
      outward: false,
    })),
  ]
  const pair = `'${table.name}' and '${name}'`
  if (!found[0]) {
    throw refuse(400, 'PGRST200', `Could not find a relationship between ${pair} in the schema cache`)
  }
  if (found[1]) {
    throw refuse(300, 'PGRST201', `Could not embed because more than one relationship was found for ${pair}`)
  }
  return found[0]
}

/** The listed rows as texts, refused when they are too much for one answer: before more of them are held. */
export const inBounds = (list: string) =>
  `select row from (select row, sum(octet_length(row)) over (rows unbounded preceding) as bytes
    from (select to_json(r)::text as row from (${list}) r) r) r where app.fits(bytes)`

export function sqlFor(catalog: Catalog) {
  const values: unknown[] = []
  const value = (given: unknown) => `$${values.push(given)}`
  let aliases = 0

  /** The select list of a table's rows under an alias, and what `!inner` items demand of them. */
  function list(
    table: Table,
    alias: string,
    items: Item[],
    depth = 0,
  ): { columns: string; demands: string[] } {
    const demands: string[] = []
    const asked = new Set<unknown>()
    /** A request has room for a thousand times the same long text. */
    function once(what: unknown, name: string) {
      if (asked.has(what)) throw refuse(400, 'PGRST100', `Ask for ${name} once`)
      asked.add(what)
    }
    const columns = items.flatMap(item => {
      const label = quote(item.alias ?? item.name)
      if (!item.items) once(item.name, item.name)
      if (item.name === '*') return [...table.columns.keys()].map(column => `${alias}.${quote(column)}`)
      if (!item.items && table.computed.has(item.name))
        return [`${quote(item.name)}(${alias}::${quote(table.name)}) as ${label}`]
      if (!item.items) {
        columnType(table, item.name)
        return [`${alias}.${quote(item.name)} as ${label}`]
      }
      const { relation, outward } = findRelation(catalog, table, item)
      once(relation, item.name)
      const other = findTable(catalog, outward ? relation.target : relation.table)
      const inside = `e${++aliases}`
      const [near, far] = outward
        ? [relation.column, relation.targetColumn]
        : [relation.targetColumn, relation.column]
      const one = outward || relation.unique
      // Each row is in the answer once, or a few requests would multiply a group by itself.
      if (!one && depth)
        throw refuse(400, 'PGRST100', `Ask for the ${item.name} of ${table.name} by themselves`)
      const embedded = list(other, inside, item.items, depth + 1)
      const where = [`${inside}.${quote(far)} = ${alias}.${quote(near)}`, ...embedded.demands].join(' and ')
      const from = `from ${quote(other.name)} ${inside} where ${where}`
      if (item.inner) demands.push(`exists (select ${from})`)
      const rows = `select ${embedded.columns} ${from}`
      return one
        ? [`(select to_json(x) from (${rows} limit 1) x) as ${label}`]
        : [
            `(select coalesce(json_agg(row::json), '[]')
              from (${inBounds(`${rows} limit app.allowed('embedded_rows')`)}) x) as ${label}`,
          ]
    })
    return { columns: columns.join(', '), demands }
  }

  function condition(table: Table, name: string, test: string, depth = 0, nested = depth > 0): string {
    if (depth > deepestTest)
      throw refuse(400, 'PGRST100', `Put at most ${deepestTest} conditions in each other`)
    if (name === 'or' || name === 'and') {
      const parts = split(test.replace(/^\((.*)\)$/s, '$1')).map(part => {
        const end = part.search(/[.(]/)
        if (end < 0) throw unreadable(part)
        return condition(table, part.slice(0, end), part.slice(part[end] === '(' ? end : end + 1), depth + 1)
      })
      if (!parts.length) throw unreadable(test)
      return `(${parts.join(` ${name} `)})`
    }
    const dot = test.indexOf('.')
    const operator = test.slice(0, dot)
    const rest = test.slice(dot + 1)
    if (operator === 'not') return `not (${condition(table, name, rest, depth + 1, nested)})`
    const type = columnType(table, name)
    const column = `t.${quote(name)}`
    const given = nested ? unquoted(rest) : rest
    const signs: Record<string, string> = { eq: '=', neq: '<>', gt: '>', gte: '>=', lt: '<', lte: '<=' }
    if (signs[operator]) return `${column} ${signs[operator]} ${value(given)}::${type}`
    // Only % and _ are wildcards: a person's * is a star. Nor does a backslash escape: one at the end is an error only
    // once a row has the words before it, and that tells of rows that the asker may not read.
    if (operator === 'like') return `${column} like ${value(given)} escape ''`
    if (operator === 'ilike') {
      const form = table.name === 'messages' && name === 'body' ? 'app.message_form' : 'app.search_form'
      return `${form}(${column}) like ${form}(${value(given)}) escape ''`
    }
    if (operator === 'is' && /^(null|true|false)$/i.test(rest)) return `${column} is ${rest}`
    if (operator === 'in' && /^\(.*\)$/s.test(rest)) {
      return `${column} = any (${value(split(rest.slice(1, -1)).map(unquoted))}::${type}[])`
    }
    throw unreadable(`${name}=${test}`)
  }

  const settings = new Set(['select', 'order', 'limit', 'offset', 'on_conflict', 'columns'])

  return {
    values,
    value,
    list: (table: Table, alias: string, select: string | null) => list(table, alias, parse(select || '*')),
    /** The filters of a request, on a table under the alias `t`. */
    where(table: Table, query: URLSearchParams, demands: string[] = []) {
      const tests = [...query].filter(([name]) => !settings.has(name))
      const all = [...demands, ...tests.map(([name, test]) => condition(table, name, test))]
      return all.length ? ` where ${all.join(' and ')}` : ''
    },
    tail(table: Table, query: URLSearchParams) {
      const order = split(query.get('order') ?? '').map(part => {
        const [column = '', ...marks] = part.split('.')
        columnType(table, column)
        const nulls = marks.includes('nullsfirst')
          ? ' nulls first'
          : marks.includes('nullslast')
            ? ' nulls last'
            : ''
        return `t.${quote(column)}${marks.includes('desc') ? ' desc' : ''}${nulls}`
      })
      // What is planned for the same time keeps the order in which it was planned.
      if (order.length && table.columns.has('place')) order.push('t.place')
      const count = (name: string) => {
        const given = query.get(name)
        if (given === null) return null
        if (!/^\d{1,9}$/.test(given)) throw unreadable(`${name}=${given}`)
        return `${value(Number(given))}::bigint`
      }
      const sorted = order.length ? ` order by ${order.join(', ')}` : ''
      return `${sorted} limit least(${count('limit')}, app.allowed('rows')) offset ${count('offset')}`
    },
  }
}
