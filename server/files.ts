// The file service: large files in pieces, and short-lived links to them.
import { createWriteStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { isTooLarge } from '../interface/src/lib/media/image-size'
import type { Database, Person, Row } from './database'
import { type Disk, linked, whereFull } from './disk'
import { fileType } from './file-type'
import { isSqlError, notSignedIn, Refusal, sessionEnded } from './refusal'
import { isInfected } from './scan'
import type { Settings } from './server'
import { nowInSeconds, type Tokens } from './tokens'
import { type Answer, asDownload, type Request } from './web'

/**
 * What is in more stands beside the code in the body, such as the offset to go on from.
 */
const refused = (status: number, code: string, more: Row = {}) => new Refusal(status, { code, ...more })

// The words of the database's own codes for the same refusals.
const words: Record<string, string> = { VE001: 'rate', VE002: 'quota', VE007: 'storage_full' }
/**
 * A word that isn't listed is answered with 403.
 */
const statuses: Record<string, number> = {
  rate: 429,
  quota: 413,
  storage_full: 507,
  too_large: 413,
  no_subject: 404,
}

/** How often the database hears of the bytes of a long piece. */
const noteEvery = 16 * 1024 * 1024

/**
 * These kinds have to prove their format by their bytes. A kind that isn't listed takes any
 * content and is kept as a plain binary.
 */
const formats: Record<string, string[]> = { video: ['mp4', 'mov', 'webm'], poster: ['jpg'] }

/** A photo's sides stand behind what its camera wrote of it. */
const HEAD_BYTES = 256 * 1024
const POSTER_SIDE = 2048

/**
 * A short file fills only part of the buffer, so the result is cut to what was read; the zeros
 * behind it are not content.
 */
async function headOf(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

const resultOf = (file: Row) => ({
  receipt: file.receipt,
  object: file.id,
  kind: file.kind === 'video' ? 'video' : 'file',
  size: file.size,
  name: file.name,
  width: file.width,
  height: file.height,
})

/**
 * An upload starts as a row whose id is in its URL, receives bytes in one or more requests and
 * ends with a receipt. Links are made for a signed-in person, but the download itself goes by the
 * signed token alone.
 */
export function files(database: Database, tokens: Tokens, disk: Disk, settings: Settings) {
  const sendLinked = linked(database, disk)
  // Two writers at one offset would mix their bytes.
  const writers = new Map<string, { stop: () => void; done: Promise<void> }>()

  // Queries run in the person's name, so the database decides what they may do. Its refusals
  // become answers: VE002 turns into quota with 413, while a code without a word passes its
  // message on, as not_member with 403. Errors that aren't SQL go through unchanged.
  const as = (person: Person, sql: string, values: unknown[]) =>
    database
      .as(person, query => query(sql, values))
      .catch(error => {
        if (!isSqlError(error)) throw error
        if (error.code === sessionEnded) throw notSignedIn()
        const code = words[error.code] ?? error.message
        throw refused(statuses[code] ?? 403, code, { db: error.code })
      })

  async function start(request: Request): Promise<Answer> {
    const { conversation, kind, size, name } = ((await request.json()) ?? {}) as Row
    const [row] = await as(request.person(), 'select app.start_upload($1, $2, $3, $4) as id', [
      conversation,
      kind,
      size,
      name ?? null,
    ])
    return { status: 200, json: { url: `${settings.url}/v1/uploads/${row!.id}` } }
  }

  async function finish(person: Person, upload: Row): Promise<Answer> {
    const head = await headOf(disk.pathOf(upload.id))
    const type = fileType(head, upload.kind === 'poster' ? 'image/jpeg' : 'video/mp4')
    // Scanned before the format is judged, so an infected file is deleted even if its kind would
    // have been refused anyway.
    if (await isInfected(disk.pathOf(upload.id), settings.scanner)) {
      await database.own(query => query('delete from app.service_files where id = $1', [upload.id]))
      throw refused(400, 'infected')
    }
    const allowed = formats[upload.kind]
    if (allowed && !allowed.includes(type.ext)) throw refused(400, 'bad_kind')
    if (upload.kind === 'poster' && isTooLarge(head, POSTER_SIDE)) throw refused(400, 'bad_kind')
    const kept = allowed ? type : { ext: 'bin', mime: 'application/octet-stream' }
    const [file] = await as(person, 'select * from app.finish_upload($1, $2, $3, null, null)', [
      upload.id,
      kept.ext,
      kept.mime,
    ])
    return { status: 201, json: resultOf(file!) }
  }

  /** Ends whoever still holds the upload, since their connection may be dead, and answers how to let go of it. */
  async function takeOver(id: string, { stream }: Request): Promise<() => void> {
    // Asked again after each wait, as another request may have taken the place meanwhile. Nothing
    // is awaited between the last look and the set below, so just one gets it.
    for (let earlier = writers.get(id); earlier; earlier = writers.get(id)) {
      earlier.stop()
      await earlier.done
    }
    let finished = () => {}
    const done = new Promise<void>(resolve => {
      finished = resolve
    })
    writers.set(id, { stop: () => stream.destroy(), done })
    return () => {
      // The place is free before the waiting ones wake, or they would find this writer again.
      writers.delete(id)
      finished()
    }
  }

  const needRoom = (person: Person) => as(person, 'select app.need_room(0)', [])

  /** What arrives is written behind the stored bytes. */
  async function append(request: Request, { id, size, patience }: Row, stored: number) {
    const { stream } = request
    const person = request.person()
    const note = (bytes: number) => as(person, 'select app.note_arrival($1, $2)', [id, bytes])
    let offset = stored
    let noted = stored
    async function* measured(pieces: AsyncIterable<Buffer>) {
      for await (const piece of pieces) {
        offset += piece.length
        // Checked before the piece is passed on, so no byte beyond the declared size reaches the
        // disk. A body without a content-length is caught only here.
        if (offset > size) throw refused(400, 'size_mismatch')
        yield piece
        if (offset - noted < noteEvery) continue
        noted = offset
        await note(offset)
        await needRoom(person)
      }
    }
    // From 0 the file is emptied, later it is added to. The flush puts the bytes on the disk
    // before the file closes, so an offset once answered is still true after a crash.
    const file = createWriteStream(disk.pathOf(id), { flags: stored ? 'a' : 'w', flush: true })
    // Listened for before the writing starts, so the event can't be missed.
    const closed = new Promise<void>(resolve => file.once('close', () => resolve()))
    stream.setTimeout(patience)
    // Whoever is refused in between hears why.
    const pieces = stream.iterator({ destroyOnReturn: false })
    // The failure is kept as a value, because what did arrive must still be counted. A stream that
    // broke off without a refusal of our own was cut or taken over, and becomes 408.
    const failure = await pipeline(measured(pieces), file).then(
      () => null,
      error => (stream.destroyed && !(error instanceof Refusal) ? refused(408, 'interrupted') : error),
    )
    // The connection may carry further requests, which this patience isn't meant for.
    stream.socket?.setTimeout(0)
    // Browsers read no answer before all that they send is taken.
    stream.on('data', () => {})
    // The next writer counts what is there by then, and so does the person's room.
    await closed
    const counted = note(await disk.size(id))
    if (!failure) return void (await counted)
    // The first failure is the one to report, so an error in counting is dropped here; after a
    // success it is thrown.
    await counted.catch(() => {})
    throw failure
  }

  async function receive(request: Request, id: string): Promise<Answer> {
    const person = request.person()
    const mine = () =>
      as(person, "select *, app.allowed('silent_upload_ms') as patience from app.my_upload($1)", [id])
    // Asked before taking over, so a stranger can't end somebody's writer, and again after it,
    // since the earlier writer may have finished the upload in the meantime.
    if (!(await mine())[0]) throw refused(404, 'no_upload')
    const letGo = await takeOver(id, request)
    try {
      const [upload] = await mine()
      if (!upload) throw refused(404, 'no_upload')
      // A repeated request whose first answer was lost gets the same receipt.
      if (upload.ready_at) return { status: 201, json: resultOf(upload) }
      // Without the header the body is the whole file and starts from 0. With it, the offset must
      // equal what is stored: 0 against 100 stored bytes gives 409 and the 100.
      const given = request.headers['upload-offset']
      const stored = given === undefined ? 0 : await disk.size(id)
      if (given !== undefined && Number(given) !== stored) throw refused(409, 'offset', { offset: stored })
      const length = Number(request.headers['content-length'] ?? 0)
      if (length > upload.size - stored) throw refused(400, 'size_mismatch')
      await needRoom(person)
      await append(request, upload, stored)
      const offset = await disk.size(id)
      // The await matters: without it the upload would be let go while it is still being finished.
      if (offset === upload.size) return await finish(person, upload)
      if (given === undefined) throw refused(400, 'size_mismatch')
      return { status: 200, json: { offset } }
    } finally {
      letGo()
    }
  }

  // Only looks and takes nothing over, so asking for the offset doesn't disturb a running upload.
  async function probe(request: Request, id: string): Promise<Answer> {
    const [upload] = await as(request.person(), 'select * from app.my_upload($1)', [id])
    if (!upload) throw refused(404, 'no_upload')
    return {
      status: 200,
      json: upload.ready_at ? { result: resultOf(upload) } : { offset: await disk.size(id) },
    }
  }

  async function links(request: Request): Promise<Answer> {
    const { objects } = ((await request.json()) ?? {}) as Row
    if (!Array.isArray(objects) || objects.length > 100) throw refused(400, 'bad_args')
    // Objects the person can't read are missing from the answer rather than an error.
    const found = await as(request.person(), 'select (file).*, message, once from app.readable_objects($1)', [
      objects,
    ])
    const expires = nowInSeconds() + settings.linkSeconds
    const links = found.map(({ id, ext, mime, name, held, message, once }) => {
      const token = tokens.sign({ object: id, ext, mime, name, held, once, exp: expires })
      return [id, { url: `${settings.url}/f/${id}.${ext}?token=${token}`, expires, message }]
    })
    return { status: 200, json: { links: Object.fromEntries(links) } }
  }

  async function forward(request: Request): Promise<Answer> {
    const { object, to } = ((await request.json()) ?? {}) as Row
    const [copy] = await as(request.person(), 'select * from app.copy_object($1, $2)', [object, to])
    // The database refuses first, so without permission nothing is copied on the disk.
    await disk.copy(object, copy!.id)
    return { status: 200, json: resultOf(copy!) }
  }

  async function download(request: Request, name: string): Promise<Answer> {
    const claims = tokens.read(request.query.get('token') ?? '')
    // The token holds for one name: with that of another file the answer is the same as with none.
    if (!claims || `${claims.object}.${claims.ext}` !== name) throw refused(403, 'link_expired')
    return sendLinked(String(claims.object), claims, request.headers.range, {
      'cache-control': claims.once ? 'no-store' : 'private, max-age=300',
      ...(claims.ext === 'bin' && { 'content-disposition': asDownload(String(claims.name ?? name)) }),
    })
  }

  async function answer(path: string, request: Request): Promise<Answer> {
    const { method } = request
    const upload = /^v1\/uploads\/([0-9a-f-]{36})$/.exec(path)?.[1]
    if (method === 'POST' && path === 'v1/uploads') return start(request)
    if (method === 'PUT' && upload) return receive(request, upload)
    if (method === 'GET' && upload) return probe(request, upload)
    if (method === 'POST' && path === 'v1/links') return links(request)
    if (method === 'POST' && path === 'v1/forward') return forward(request)
    if ((method === 'GET' || method === 'HEAD') && path.startsWith('f/'))
      return download(request, path.slice(2))
    throw refused(404, 'not_found')
  }

  // Errors from all routes pass here, so a full disk met anywhere is answered with 507.
  return (path: string, request: Request) =>
    answer(path, request).catch(whereFull(refused(statuses.storage_full!, 'storage_full')))
}
