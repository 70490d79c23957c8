// What tables, columns, relations and functions there are: the only source of names for the SQL of a request.
import type { Query } from './database'

/**
 * `table.column` refers to `target.targetColumn`. If `unique`, a row of `target` has at most one
 * row of `table` that refers to it through this column.
 */
export type Relation = {
  table: string
  column: string
  target: string
  targetColumn: string
  unique: boolean
}
export type Argument = { name: string; type: string; optional: boolean }
/**
 * `many` says that it returns a set of rows, `silent` that it returns nothing.
 */
type Routine = {
  name: string
  arguments: Argument[]
  many: boolean
  silent: boolean
  /** Changes nothing. */
  reads: boolean
}
export type Table = {
  name: string
  columns: Map<string, string>
  /** Functions of its row, which are asked for by name like columns and don't come with `*`. */
  computed: Set<string>
  /**
   * Columns of the primary key, in the order of the table's columns. Empty for views, which have
   * none.
   */
  key: string[]
}

/**
 * Functions of the same name with different arguments share one entry in `routines`, hence the
 * lists.
 */
export type Catalog = {
  tables: Map<string, Table>
  relations: Relation[]
  routines: Map<string, Routine[]>
}

/**
 * Ordinary tables and views in `public`. Numbers above zero leave out the system's own columns,
 * and dropped ones have to be left out as well because their entries stay in `pg_attribute`.
 */
const columns = `
  select c.relname as table, a.attname as column, format_type(a.atttypid, a.atttypmod) as type,
    exists (select from pg_index i where i.indrelid = c.oid and i.indisprimary and a.attnum = any (i.indkey)) as key
  from pg_class c join pg_attribute a on a.attrelid = c.oid
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v') and a.attnum > 0 and not a.attisdropped
  order by a.attnum`

// A view over a single table stands for it, so relations to that table lead to the view.
const relations = `
  with faces as (
    select max(d.refobjid::int)::oid as hidden, r.ev_class as face
    from pg_rewrite r
    join pg_depend d on d.classid = 'pg_rewrite'::regclass and d.objid = r.oid and d.refclassid = 'pg_class'::regclass
    join pg_class v on v.oid = r.ev_class and v.relkind = 'v' and v.relnamespace = 'public'::regnamespace
    where d.refobjid <> r.ev_class
    group by r.ev_class having count(distinct d.refobjid) = 1
  )
  select f.relname as table, a.attname as column, t.relname as target, b.attname as target_column,
    exists (select from pg_index i where i.indrelid = k.conrelid and i.indisunique and i.indnkeyatts = 1
      and i.indkey[0] = k.conkey[1]) as unique
  from pg_constraint k
  join pg_class f on f.oid = k.conrelid
  join pg_attribute a on a.attrelid = k.conrelid and a.attnum = k.conkey[1]
  join pg_attribute b on b.attrelid = k.confrelid and b.attnum = k.confkey[1]
  join pg_class t on t.oid = coalesce((select face from faces where hidden = k.confrelid), k.confrelid)
  where k.contype = 'f' and cardinality(k.conkey) = 1
    and f.relnamespace = 'public'::regnamespace and t.relnamespace = 'public'::regnamespace`

/**
 * A function counts as computed if its single argument is the row type of something in `public`.
 */
const computed = `
  select c.relname as table, p.proname as name
  from pg_proc p join pg_class c on c.reltype = p.proargtypes[0]
  where p.pronamespace = 'public'::regnamespace and c.relnamespace = 'public'::regnamespace and p.pronargs = 1`

/**
 * Functions whose first argument is a row type are left out here. The names are cut to `pronargs`
 * because `proargnames` also lists the columns that a function returns. Whatever isn't declared
 * volatile counts as reading.
 */
const routines = `
  select p.proname as name, coalesce(p.proargnames[1:p.pronargs], '{}') as names,
    array(select format_type(t, null) from unnest(p.proargtypes) with ordinality u(t, n) order by n) as types,
    p.pronargdefaults as defaults, p.proretset as many, p.prorettype = 'void'::regtype as silent,
    p.provolatile <> 'v' as reads
  from pg_proc p
  where p.pronamespace = 'public'::regnamespace and p.prokind = 'f' and p.prorettype <> 'trigger'::regtype
    and not exists (select from pg_class where reltype = p.proargtypes[0])`

/**
 * The columns come first, as the computed ones are added to tables that must already be in the
 * map.
 */
export async function readCatalog(query: Query): Promise<Catalog> {
  const catalog: Catalog = { tables: new Map(), relations: [], routines: new Map() }
  for (const row of await query(columns)) {
    // Rows are ordered by column number, so those of different tables come mixed, and each has to
    // look up its table.
    let table = catalog.tables.get(row.table)
    if (!table) {
      table = { name: row.table, columns: new Map(), computed: new Set(), key: [] }
      catalog.tables.set(row.table, table)
    }
    table.columns.set(row.column, row.type)
    if (row.key) table.key.push(row.column)
  }
  for (const { table, name } of await query(computed)) catalog.tables.get(table)!.computed.add(name)
  for (const { target_column, ...row } of await query(relations)) {
    catalog.relations.push({ ...row, targetColumn: target_column } as Relation)
  }
  for (const row of await query(routines)) {
    // Postgres allows defaults at the end of the arguments only. With three arguments and one
    // default, index 2 is optional, as 2 >= 3 - 1.
    const given = row.names.map((name: string, index: number) => ({
      name,
      type: row.types[index],
      optional: index >= row.names.length - row.defaults,
    }))
    const same = catalog.routines.get(row.name) ?? []
    same.push({ name: row.name, arguments: given, many: row.many, silent: row.silent, reads: row.reads })
    catalog.routines.set(row.name, same)
  }
  return catalog
}

/** The catalogue as if the named parts weren't there: `effect of messages`, `polls`, `hide_messages()`. */
export function without(catalog: Catalog, hidden: Iterable<string>): Catalog {
  const gone = new Set(hidden)
  // With nothing to hide the same object comes back, not a copy, so callers must not change what
  // they get.
  if (!gone.size) return catalog
  // Tables that lose columns are new objects, and the catalogue given in keeps its own.
  const tables = new Map(
    [...catalog.tables]
      .filter(([name]) => !gone.has(name))
      .map(([name, table]) => [
        name,
        {
          ...table,
          columns: new Map([...table.columns].filter(([column]) => !gone.has(`${column} of ${name}`))),
          computed: new Set([...table.computed].filter(column => !gone.has(`${column} of ${name}`))),
        },
      ]),
  )
  // A relation goes as soon as either of its tables is hidden, or it would lead to a name that
  // isn't there. A function goes with all its variants.
  return {
    tables,
    relations: catalog.relations.filter(({ table, target }) => tables.has(table) && tables.has(target)),
    routines: new Map([...catalog.routines].filter(([name]) => !gone.has(`${name}()`))),
  }
}
