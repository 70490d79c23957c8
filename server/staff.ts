import type { Query } from './database'

/** Whoever is staff sees reports and acts on them at `/mod`, once they have set up a second factor. */
export async function makeStaff(query: Query, velmoId = '') {
  const sql = `insert into app.staff select id from app.people where velmo_id = app.clean_id($1)
    on conflict (person_id) do update set person_id = excluded.person_id returning person_id`
  if (!(await query(sql, [velmoId])).length) throw new Error(`Nobody here has the Velmo ID “${velmoId}”.`)
}
