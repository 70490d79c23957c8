import type { Database } from './database'

/** The database's time, which tests move, for whoever can't ask it each time. */
export async function databaseClock({ own }: Database) {
  let ahead = 0
  async function look() {
    const before = Date.now()
    const sql = 'select extract(epoch from app.now())::float * 1000 as now'
    const [row] = await own(query => query(sql))
    // A busy database answers late, which is no other time.
    const [least, most] = [row!.now - Date.now(), row!.now - before]
    if (ahead < least || ahead > most) ahead = (least + most) / 2
  }
  await look()
  return { now: () => new Date(Date.now() + ahead), look }
}
