// What the people of the seed do, each in their own name.
import { copyFile, stat, writeFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Query, Row } from './database'
import type { Disk } from './disk'
import { drawPicture } from './picture'

/**
 * The keys become `velmo_id` values and their order matters: `joinPeople` gives the person at
 * position n the nth avatar colour.
 */
export const people = {
  quietfox: 'Vera Lind',
  tomwood: 'Tom Wood',
  aigerim: 'Айгерим Сапарова',
  nadia_k: 'Nadia Karim',
  oleg_w: 'Олег Воронов',
  ben_hill: 'Ben Hill',
  velmo_help: 'Velmo Help',
} as const

export type Id = keyof typeof people

export function actsOf(query: Query, disk: Disk) {
  // Starts empty in spite of the cast: `joinPeople` fills it, and until then `become` would pass
  // undefined.
  const ids = {} as Record<Id, string>

  // Replaces the shift rather than adding to it: 3600 puts the clock one hour back, and a later 0
  // returns it to the present.
  const setClock = (secondsAgo: number) =>
    query("update app.clock set shift = $1 * interval '-1 second'", [secondsAgo])

  /** What is asked of the database from here on is asked by them. */
  const become = (person: Id) => query("select set_config('velmo.person', $1, true)", [ids[person]])

  /** Calls a function as this person. */
  async function call<T = string>(person: Id, name: string, given: Row = {}): Promise<T> {
    // The setting lasts until the transaction ends or the next `become`, so acts have to be
    // awaited one after another. Two at once on this query could run under each other's person.
    await become(person)
    const names = Object.keys(given)
    // Named arguments, so key order is free: `{ p_x, p_y }` gives `p_x => $1, p_y => $2`, and no
    // arguments give empty brackets. Keys enter the SQL as they stand; values go as parameters.
    const passed = names.map((key, at) => `${key} => $${at + 1}`).join(', ')
    const [row] = await query(`select ${name}(${passed}) as answer`, Object.values(given))
    return row!.answer
  }

  async function say(person: Id, chat: string, body: string, more: Row = {}): Promise<string> {
    await become(person)
    // `more` comes last, so it can add a column such as `topic_id` or override the two before it.
    const row = { conversation_id: chat, body, ...more }
    const columns = Object.keys(row)
    const places = columns.map((_, at) => `$${at + 1}`).join(', ')
    const sql = `insert into messages (${columns.join(', ')}) values (${places}) returning id`
    return (await query(sql, Object.values(row)))[0]!.id
  }

  async function react(person: Id, message: string, emoji: string) {
    await become(person)
    await query('insert into message_reactions (message_id, emoji) values ($1, $2)', [message, emoji])
  }

  async function store(person: Id, bucket: string, path: string, hue: number): Promise<string> {
    // These sizes are repeated by hand elsewhere: `show` reports 1200 by 800, the stories insert
    // 400 by 400. Change them together.
    const bytes = drawPicture(
      bucket === 'attachments' ? 1200 : 400,
      bucket === 'attachments' ? 800 : 400,
      hue,
    )
    const given = { bucket, path, mime: 'image/png', size: bytes.length, replace: false }
    // The inner call runs first: the database registers the file and answers the name from which
    // the disk path is made. If it refuses, nothing is written.
    await writeFile(disk.pathOf(await call(person, 'app.store_file', given)), bytes)
    return path
  }

  const sampleOf = async (name: string) => {
    const path = fileURLToPath(new URL(`samples/${name}`, import.meta.url))
    return { path, size: (await stat(path)).size }
  }

  async function speak(person: Id, chat: string, name: string, duration: number) {
    const { path: sample, size } = await sampleOf(name)
    const path = `${chat}/${name}`
    const stored = { bucket: 'attachments', path, mime: 'audio/mp4', size, replace: false }
    await copyFile(sample, disk.pathOf(await call(person, 'app.store_file', stored)))
    await call(person, 'send_attachment', {
      p_conversation: chat,
      p_path: path,
      p_mime: 'audio/mp4',
      p_size: size,
      p_type: 'audio',
      p_width: null,
      p_height: null,
      p_duration_ms: duration,
      p_reply_to: null,
    })
  }

  /** Lays a file where the file service keeps them, and answers the receipt for it. */
  async function upload(person: Id, conversation: string, kind: string, from: string, name: string) {
    const { path, size } = await sampleOf(from)
    const id = await call(person, 'app.start_upload', { conversation, kind, size, name })
    await copyFile(path, disk.pathOf(id))
    // Other kinds take the fallback: 'file' is finished as `bin`, which is why the seed names the
    // song's mime type when sending it.
    const [ext, mime] = { video: ['mp4', 'video/mp4'], poster: ['jpg', 'image/jpeg'] }[kind] ?? [
      'bin',
      'application/octet-stream',
    ]
    // No `become` is needed, as `app.start_upload` was called as the same person.
    const [file] = await query('select * from app.finish_upload($1, $2, $3, null, null)', [id, ext, mime])
    return file!.receipt
  }

  async function show(person: Id, chat: string, body: string, hues: number[]) {
    const items = []
    for (const hue of hues) {
      // The position keeps paths apart when a hue repeats within an album: hues 205, 25 give
      // `205-0-view.png` and `25-1-view.png`.
      const path = await store(person, 'attachments', `${chat}/${hue}-${items.length}-view.png`, hue)
      items.push({ path, width: 1200, height: 800 })
    }
    await call(person, 'send_album', {
      p_conversation: chat,
      p_body: body,
      p_items: JSON.stringify(items),
      p_reply_to: null,
    })
  }

  /** A picture of the person, or of their channel. */
  async function wear(person: Id, hue: number, channel: string | null = null) {
    const folder = channel ? `c/${channel}` : ids[person]
    const p_path = await store(person, 'velmo-avatars', `${folder}/g/1.png`, hue)
    await call(person, 'avatar_add', {
      p_conversation: channel,
      p_path,
      p_video_path: null,
      p_duration_ms: null,
    })
  }

  return { query, ids, setClock, become, call, say, react, store, speak, upload, show, wear }
}

export type Acts = ReturnType<typeof actsOf>
