// One statement for each request to a table or function.
import type { Catalog, Table } from './catalog'
import type { Query, Row } from './database'
import { refuse } from './refusal'
import { findTable, inBounds, quote, sqlFor } from './select'
import type { Answer } from './web'

/**
 * Header names are looked up in lower case, so they must be stored that way.
 */
export type Asked = { method: string; query: URLSearchParams; headers: Record<string, string>; body: unknown }

const wantsOne = ({ headers }: Asked) => (headers.accept ?? '').includes('pgrst.object')
/**
 * Looks for a part of the header, so 'count=' fits whichever kind of count is asked for.
 */
const prefers = ({ headers }: Asked, wish: string) => (headers.prefer ?? '').includes(wish)

/** The rows as the database wrote them: reading and writing them again would hold up everybody else. */
function shaped(rows: Row[], asked: Asked, status = 200): Answer {
  // Each row holds its JSON as text, so a list is made by joining: {"id":1} and {"id":2} become
  // [{"id":1},{"id":2}], and no rows become []. A client that wants one object gets the bare text,
  // and a refusal for none or several.
  const texts = rows.map(({ row }) => row)
  if (!wantsOne(asked)) return { status, text: `[${texts.join(',')}]` }
  if (rows.length === 1) return { status, text: texts[0] }
  const details = `The result contains ${rows.length} rows`
  throw refuse(406, 'PGRST116', 'Cannot coerce the result to a single JSON object', details)
}

function givenColumns(table: Table, rows: Row[]): string[] {
  // The union over all rows, since they needn't have the same fields: [{ a: 1 }, { b: 2 }] gives
  // both a and b. Names go into the statement's text and not into its values, so each must be a
  // column of the table before it is quoted.
  const names = [...new Set(rows.flatMap(row => Object.keys(row)))]
  for (const name of names) {
    if (table.columns.has(name)) continue
    const message = `Could not find the '${name}' column of '${table.name}' in the schema cache`
    throw refuse(400, 'PGRST204', message)
  }
  return names.map(quote)
}

const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Each may hold what others wait for, such as a message, until the last one is written. */
const MOST_RECORDS = 1000

function recordsOf(body: unknown): Row[] {
  // A single object counts as a list of one. An empty list, null or a bare value is refused.
  const rows = Array.isArray(body) ? body : [body]
  if (rows.length > MOST_RECORDS) throw refuse(413, '54000', `Write at most ${MOST_RECORDS} rows at a time`)
  if (!rows.length || !rows.every(isRecord)) throw refuse(400, 'PGRST102', 'Empty or invalid json')
  return rows
}

/** Everybody may read a person whom they can name, and nobody the list of all people. */
const readByName = new Set(['profiles'])
/**
 * Takes id=eq.… and id=in.… but not id=neq.…, which would match nearly everybody. An id inside
 * or=(…) doesn't count either, because the parameter's name is then "or".
 */
const names = ([column, test]: [string, string]) => column === 'id' && /^(eq|in)\./.test(test)

async function read(catalog: Catalog, query: Query, table: Table, asked: Asked): Promise<Answer> {
  const sql = sqlFor(catalog)
  const { columns, demands } = sql.list(table, 't', asked.query.get('select'))
  // Without a filter that names an id, the read is narrowed to the one row whose id is app.me(),
  // instead of being refused.
  if (readByName.has(table.name) && ![...asked.query].some(names)) demands.push('t.id = app.me()')
  const where = sql.where(table, asked.query, demands)
  const from = `from ${quote(table.name)} t${where}`
  let total: number | '*' = '*'
  // Counted before the tail is built, so the total covers all rows that match and not just the
  // page. It costs a second statement, which is why it is run only on request; otherwise the total
  // stays '*'.
  if (prefers(asked, 'count=')) {
    total = (await query(`select count(*) as total ${from}`, [...sql.values]))[0]!.total
  }
  if (asked.method === 'HEAD') return { status: 200, headers: { 'content-range': `*/${total}` } }
  const tail = sql.tail(table, asked.query)
  const rows = await query(inBounds(`select ${columns} ${from}${tail}`), sql.values)
  const range = rows.length ? `0-${rows.length - 1}` : '*'
  return { ...shaped(rows, asked), headers: { 'content-range': `${range}/${total}` } }
}

/**
 * Builds one of three statements and gives them a common ending. Names are written into the text
 * after a check, while values are collected in sql.values, which has to be passed along with the
 * text that was built from the same sql.
 */
async function write(catalog: Catalog, query: Query, table: Table, asked: Asked): Promise<Answer> {
  const sql = sqlFor(catalog)
  const name = quote(table.name)
  let statement: string
  if (asked.method === 'POST') {
    const rows = recordsOf(asked.body)
    const columns = givenColumns(table, rows).join(', ')
    const target = asked.query.get('on_conflict')?.split(',') ?? table.key
    // Called only for its refusal: a made-up record with the unknown column brings the same
    // PGRST204 as a wrong name in the body.
    for (const column of target) if (!table.columns.has(column)) givenColumns(table, [{ [column]: 0 }])
    // For a body with id and body and the key id, merging gives on conflict ("id") do update set
    // "id" = excluded."id", "body" = excluded."body". Ignoring names no target, so a conflict with
    // any unique constraint skips the row.
    const doubles = prefers(asked, 'merge-duplicates')
      ? ` on conflict (${target.map(quote).join(', ')}) do update set ${givenColumns(table, rows)
          .map(column => `${column} = excluded.${column}`)
          .join(', ')}`
      : prefers(asked, 'ignore-duplicates')
        ? ' on conflict do nothing'
        : ''
    // All rows travel as one JSON value, and Postgres takes the columns' types from the table's
    // own row type. A row that lacks a column which another row has gets null there, not the
    // column's default.
    const from = `json_populate_recordset(null::${name}, ${sql.value(JSON.stringify(rows))}::json)`
    statement = `insert into ${name} (${columns}) select ${columns} from ${from}${doubles}`
  } else if (asked.method === 'PATCH') {
    const [row] = recordsOf(asked.body)
    const columns = givenColumns(table, [row!])
    // An update with nothing after "set" is no valid SQL, so an empty record ends here without a
    // statement.
    if (!columns.length) return { status: 200, json: [] }
    const from = `json_populate_record(null::${name}, ${sql.value(JSON.stringify(row))}::json) n`
    const changes = columns.map(column => `${column} = n.${column}`).join(', ')
    statement = `update ${name} t set ${changes} from ${from}${sql.where(table, asked.query)}`
  } else {
    statement = `delete from ${name} t${sql.where(table, asked.query)}`
  }
  const made = asked.method === 'POST' ? 201 : 200
  if (!prefers(asked, 'return=representation')) {
    await query(statement, sql.values)
    return { status: made === 201 ? 201 : 204 }
  }
  const { columns } = sql.list(table, 'w', asked.query.get('select'))
  // An update also reads from n, and a bare * would return its columns a second time. An insert
  // has no t to name.
  const changed = `${statement} returning ${made === 201 ? '*' : 't.*'}`
  // The bounds apply to the outer select. Postgres carries out the whole change inside "with"
  // however many of its rows are read.
  const back = `with w as (${changed}) ${inBounds(`select ${columns} from w`)}`
  return shaped(await query(back, sql.values), asked, made)
}

export function askTable(catalog: Catalog, query: Query, name: string, asked: Asked): Promise<Answer> {
  const table = findTable(catalog, name)
  if (asked.method === 'GET' || asked.method === 'HEAD') return read(catalog, query, table, asked)
  if (['POST', 'PATCH', 'DELETE'].includes(asked.method)) return write(catalog, query, table, asked)
  throw refuse(405, 'PGRST117', `Unsupported HTTP method: ${asked.method}`)
}

/** The function is chosen by the names that were sent: the client's fallbacks depend on it. */
export async function callRoutine(
  catalog: Catalog,
  query: Query,
  name: string,
  asked: Asked,
): Promise<Answer> {
  // A body that is no record counts as a call without arguments.
  const given = isRecord(asked.body) ? asked.body : {}
  const names = Object.keys(given)
  // The first form fits that knows every name sent and has each of its required arguments among
  // them. One unknown name or one omission is enough to rule a form out.
  const routine = catalog.routines
    .get(name)
    ?.find(
      ({ arguments: all }) =>
        names.every(sent => all.some(argument => argument.name === sent)) &&
        all.every(argument => argument.optional || names.includes(argument.name)),
    )
  if (!routine) {
    const form = `public.${name}(${names.join(', ')})`
    throw refuse(404, 'PGRST202', `Could not find the function ${form} in the schema cache`)
  }
  // Only the arguments that were sent are passed, by name, so the function's own defaults apply to
  // the rest.
  const used = routine.arguments.filter(argument => names.includes(argument.name))
  const passed = used.map(argument => `${quote(argument.name)} => a.${quote(argument.name)}`).join(', ')
  const types = used.map(argument => `${quote(argument.name)} ${argument.type}`).join(', ')
  // One JSON value carries all arguments, and the column list turns them into the declared types.
  // For p_a integer the call becomes "f"("p_a" => a."p_a") from json_to_record($1::json) as
  // a("p_a" integer). Without arguments there is no $1, so no value may be sent either.
  const from = used.length ? ` json_to_record($1::json) as a(${types})` : ''
  const values = used.length ? [JSON.stringify(given)] : []
  const call = `${quote(name)}(${passed})`
  if (routine.silent) {
    await query(`select ${call}${from && ` from${from}`}`, values)
    return { status: 204 }
  }
  // A name that no column of an answer has.
  const answer = `select coalesce(to_json(its_answer)::text, 'null') as row from${from && `${from},`} ${call} its_answer`
  // A function in "from" may use the columns of a, which stands before it. An SQL null is turned
  // into the text null, so it can be joined or sent like any other row.
  const rows = await query(answer, values)
  // A function that returns many gives a list even for one row or none; any other gives its bare
  // value.
  return routine.many ? shaped(rows, asked) : { status: 200, text: rows[0]?.row ?? 'null' }
}
