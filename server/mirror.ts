// Copies the new posts of an outside messenger's channels, which a service answers as
// `{ description, posts: [{ id, text, at, photos: [{ url, width, height }] }] }` under its address and the channel's name.
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { isTooLarge } from '../interface/src/lib/media/image-size'
import type { Database, Query, Row } from './database'
import type { Disk } from './disk'
import { fileType } from './file-type'
import type { Job } from './jobs'
import { isSqlError } from './refusal'

type Photo = { url: string; width?: number; height?: number }
type Post = { id: string | number; text?: string; at: string; photos?: Photo[] }
type Channel = { description?: string; posts?: Post[] }

/**
 * Counts for the whole exchange, since the signal made from it also covers reading the body after
 * the headers have come.
 */
const patienceMs = 10_000
const longestText = 8000
/** "Too late" and "too often". */
const mayPass = [408, 429]

/** The admin has used up their room, or the server has none. */
const hasNoRoom = ({ code }: { code?: string }) => ['VE002', 'VE007', 'ENOSPC'].includes(code ?? '')

/**
 * Builds the job around one database, disk and service. For each channel that is due, follow reads
 * it, proves it where needed and picks the new posts. A post's photos are fetched before copy
 * starts its database work, so no query there waits for the network.
 */
export function mirror({ own }: Database, disk: Disk, service: string): Job {
  const ask = (address: URL, stopping: AbortSignal, redirect: RequestRedirect = 'error') =>
    fetch(address, { signal: AbortSignal.any([AbortSignal.timeout(patienceMs), stopping]), redirect })

  /** Null: there is no such open channel. */
  async function read(name: string, stopping: AbortSignal): Promise<Channel | null> {
    const answer = await ask(new URL(service + encodeURIComponent(name)), stopping)
    if (answer.status === 404) return null
    if (!answer.ok) throw new Error(`The outside channel ${name} answers ${answer.status}`)
    return (await answer.json()) as Channel
  }

  /**
   * From the service alone: what a post names may lead anywhere. None for a photo that will never come: its post goes on
   * without it.
   */
  async function fetchPhoto({ url, width, height }: Photo, mostBytes: number, stopping: AbortSignal) {
    // A relative address is resolved against the service. One that cannot be parsed gives false
    // and ends like a foreign origin: no request is made.
    const address = URL.canParse(url, service) && new URL(url, service)
    if (!address || address.origin !== new URL(service).origin) return []
    // With 'manual' a redirect comes back as its 3xx status and the photo is dropped below. The
    // default 'error' would reject instead and hold up the whole post.
    const answer = await ask(address, stopping, 'manual')
    const { status } = answer
    // A 404 or 302 drops the photo for good, while 408, 429 and 503 throw, so the post stays
    // uncopied and is tried again later.
    if (status >= 300 && status < 500 && !mayPass.includes(status)) return []
    if (!answer.ok) throw new Error(`A photo answers ${status}`)
    const bytes = Buffer.from(await answer.arrayBuffer())
    const isPhoto = fileType(bytes).mime.startsWith('image/')
    return isPhoto && bytes.length <= mostBytes && !isTooLarge(bytes) ? [{ bytes, width, height }] : []
  }

  async function fetchPhotos({ photos = [] }: Post, stopping: AbortSignal) {
    const [limit] = await own(query => query("select app.allowed('photo_bytes') as bytes"))
    // At most nine photos, fetched side by side. Promise.all keeps their order and flat drops the
    // empty results: [[a], [], [c]] becomes [a, c]. One that throws fails the whole post.
    const named = photos.slice(0, 9).map(photo => fetchPhoto(photo, limit!.bytes, stopping))
    return (await Promise.all(named)).flat()
  }
  type Fetched = Awaited<ReturnType<typeof fetchPhotos>>

  async function copy(found: Row, post: Post, photos: Fetched) {
    const channel: string = found.conversation_id
    const body = (post.text ?? '').trim().slice(0, longestText)
    const stored: string[] = []

    async function store(query: Query, { bytes, width, height }: Fetched[number]) {
      const { mime, ext } = fileType(bytes)
      const path = `${channel}/${Date.now()}-${randomUUID()}.${ext}`
      const given = ['attachments', path, mime, bytes.length, false]
      const [row] = await query('select app.store_file($1, $2, $3, $4, $5) as file', given)
      // Noted before the write, so that a file written only in part is removed too.
      stored.push(row!.file)
      await writeFile(disk.pathOf(row!.file), bytes, { flush: true })
      return { path, width, height }
    }

    await own(async query => {
      // What an attempt has left that was given up.
      await Promise.all(stored.splice(0).map(disk.remove))
      // The code must still match: if the mirror's code has changed since it was listed as due, no
      // row comes back and nothing is copied.
      const begin =
        'select app.begin_mirrored(m, $2) as begun from app.mirrors m where conversation_id = $1 and code = $3'
      const [row] = await query(begin, [channel, String(post.id), found.code])
      if (!row?.begun) return
      const items = []
      // One after another, so the album keeps the order of the post.
      for (const photo of photos) items.push(await store(query, photo))
      if (!items.length && !body) return
      if (!items.length)
        await query('insert into messages (conversation_id, body) values ($1, $2)', [channel, body])
      else await query('select send_album($1, $2, $3, null)', [channel, body, JSON.stringify(items)])
    }).catch(async error => {
      await Promise.all(stored.map(disk.remove))
      throw error
    })
  }

  const note = (found: Row, problem: string | null) =>
    own(query =>
      query('update app.mirrors set last_error = $3 where conversation_id = $1 and code = $2', [
        found.conversation_id,
        found.code,
        problem,
      ]),
    )

  async function follow(found: Row, stopping: AbortSignal) {
    const outside = await read(found.channel, stopping)
    if (!outside) return note(found, 'not_public')
    if (!found.verified_at) {
      // Until the channel is proved, its description must contain the code. Without it nothing is
      // copied, and an earlier problem such as 'not_public' is cleared.
      if (!outside.description?.includes(found.code)) return note(found, null)
      const prove = 'select app.prove_mirror($1, $2) as proved'
      const [row] = await own(query => query(prove, [found.conversation_id, found.code]))
      if (!row!.proved) return
    }
    const known = await own(query =>
      query('select post from app.mirrored_posts where conversation_id = $1', [found.conversation_id]),
    )
    const copied = new Set(known.map(({ post }) => post))
    const since = Date.parse(found.since)
    // A post dated exactly at since is left out, and so is one whose date cannot be parsed, as NaN
    // compares false. Ids may be numbers, hence String before the lookup among the stored ones.
    const news = (outside.posts ?? []).filter(
      ({ id, at }) => Date.parse(at) > since && !copied.has(String(id)),
    )
    try {
      // Oldest first, so the copies are written in the order of the originals.
      for (const post of news.sort((a, b) => Date.parse(a.at) - Date.parse(b.at))) {
        stopping.throwIfAborted()
        // The catch belongs to copy alone; a failed fetch goes straight to the outer one. Without
        // room for the files the post is copied once more with its text only.
        await copy(found, post, await fetchPhotos(post, stopping)).catch(error => {
          if (!hasNoRoom(error)) throw error
          return copy(found, post, [])
        })
      }
      await note(found, null)
    } catch (error) {
      // Whoever connected it may no longer write here.
      if (!isSqlError(error) || !['not_member', 'cannot_post', 'banned_here'].includes(error.message))
        throw error
      await note(found, 'not_admin')
    }
  }

  /** Looks at the channels whose turn it is. What fails is tried again at the next one. */
  return async stopping => {
    const due = await own(query => query('select * from app.due_mirrors()'))
    for (const [place, found] of due.entries()) {
      await follow(found, stopping).catch(error => {
        if (!stopping.aborted) console.error('A channel was not copied:', error)
      })
      if (!stopping.aborted) continue
      // The channel at hand counts as unfinished as well: stopped at the third of five, place is 2
      // and three channels become due again. Posts already copied are filtered out next time.
      const left = due.slice(place).map(({ conversation_id }) => conversation_id)
      const soon = 'update app.mirrors set checked_at = null where conversation_id = any ($1)'
      return void (await own(query => query(soon, [left])))
    }
  }
}
