import type { Database } from './database'

/** The database's time, which tests move, for whoever can't ask it each time. */
export async function databaseClock({ own }: Database) {
  let ahead = 0
  async function look() {
    const before = Date.now()
    const sql = 'select extract(epoch from app.now())::float * 1000 as now'
    const [row] = await own(query => query(sql))
    ahead = row!.now - (before + Date.now()) / 2
  }
  await look()
  return { now: () => new Date(Date.now() + ahead), look }
}
