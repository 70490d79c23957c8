// The buckets: photos, recordings and sealed files of messages and stories behind signed links, avatars and
// stickers for everybody.
import { writeFile } from 'node:fs/promises'
import { isTooLarge } from '../interface/src/lib/media/image-size'
import type { Database, Person, Row } from './database'
import { type Disk, linked, whereFull } from './disk'
import { fileType } from './file-type'
import { isSqlError, Refusal, sessionEnded } from './refusal'
import { nowInSeconds, type Tokens } from './tokens'
import { inTurn } from './turns'
import { type Answer, asDownload, type Request } from './web'

const week = 604_800
const silentMs = 60_000

const denied = (status: number, error: string, message: string) =>
  new Refusal(status, { statusCode: String(status), error, message })

const refusals: Record<string, [status: number, error: string]> = {
  '23505': [409, 'Duplicate'],
  '54000': [413, 'Payload too large'],
}

/** The buckets behind signed links, and the function that knows who may read there. */
const signable: Record<string, string> = {
  attachments: 'app.readable_files',
  'secret-files': 'app.readable_secret_files',
  stories: 'app.readable_stories',
  gifs: 'app.readable_gifs',
}

/** The buckets that everybody may read, and those of them that the server alone fills. */
const open = ['velmo-avatars', 'stickers']
const ours = ['link-pictures']

const LONGEST_SIDE = 2048

/** The sides of a picture that others will be shown; only a photo by itself may be as large as a camera makes it. */
const longestSide = (bucket: string, path: string) =>
  ['attachments', 'stories'].includes(bucket) && !path.endsWith('.p.jpg') ? undefined : LONGEST_SIDE

const missing = () => denied(404, 'not_found', 'Object not found')

const MOST_FIELDS = 10

/** The form's file. Read by hand: the platform takes a quarter of a minute for millions of fields, and all others wait. */
function fileIn(form: Buffer, type: string) {
  const [, quoted, plain] = /\bboundary=(?:"([^"]{1,70})"|([^\s;"]{1,70}))/i.exec(type) ?? []
  const edge = `--${quoted ?? plain}`
  let start = form.indexOf(edge)
  // Each round looks at one part of the form. `latin1` makes one character of each byte, so
  // `head.length` is also a count of bytes and can be added to `start`.
  for (let field = 0; field < MOST_FIELDS && start >= 0; field++) {
    const head = form
      .subarray(start, start + 4096)
      .toString('latin1')
      .split('\r\n\r\n', 1)[0]!
    // The line break before the edge belongs to the edge and not to the file, so both are searched
    // for together.
    const end = form.indexOf(`\r\n${edge}`, start + head.length)
    if (/;\s*filename\*?=/i.test(head) && end >= 0) {
      const declared = /^content-type:\s*(\S+)/im.exec(head)?.[1] ?? ''
      // The 4 are the line break and the empty line after the head. `subarray` shares its memory
      // with the form, so the file isn't held twice.
      return { bytes: form.subarray(start + head.length + 4, end), declared }
    }
    // Two further on, past the line break, the next edge begins; -1 ends the loop.
    start = end < 0 ? end : end + 2
  }
  throw denied(400, 'invalid_request', 'The form holds no file')
}

/** The library sends a Blob as a form and plain bytes as they are. */
async function readUpload(request: Request): Promise<{ bytes: Buffer; declared: string }> {
  const type = request.headers['content-type'] ?? ''
  const body = await request.bytes(64 * 1024 * 1024, silentMs)
  return type.startsWith('multipart/form-data') ? fileIn(body, type) : { bytes: body, declared: type }
}

export function storage(database: Database, tokens: Tokens, disk: Disk) {
  const sendLinked = linked(database, disk)
  // Errors of the database become answers: a duplicate 409, too large 413, the rest 403. An ended
  // session and errors of other kinds go on unchanged.
  const as = <T>(person: Person, work: Parameters<typeof database.as<T>>[1]) =>
    database.as(person, work).catch(error => {
      if (!isSqlError(error) || error.code === sessionEnded) throw error
      const [status, name] = refusals[error.code] ?? [403, 'Unauthorized']
      throw denied(status, name, error.message)
    })

  // Asks the database to record the file and returns the name under which its bytes belong on the
  // disk. It writes no bytes itself: `receive` and `copy` do that afterwards.
  async function store(
    person: Person,
    bucket: string,
    path: string,
    mime: string,
    size: number,
    replace: boolean,
    copyOf: string | null = null,
  ) {
    const [row] = await as(person, query =>
      query('select app.store_file($1, $2, $3, $4, $5, $6) as file', [
        bucket,
        path,
        mime,
        size,
        replace,
        copyOf,
      ]),
    )
    return row!.file as string
  }

  // Files are held in memory while they come.
  const held = inTurn(4, false)
  const upload = (request: Request, bucket: string, path: string) =>
    held(request.person().id, () => receive(request, bucket, path))

  async function receive(request: Request, bucket: string, path: string): Promise<Answer> {
    const person = request.person()
    const { bytes, declared } = await readUpload(request)
    const { mime } = fileType(bytes, declared)
    // Checked before anything is recorded, so a refused picture leaves nothing behind.
    if (mime.startsWith('image/') && isTooLarge(bytes, longestSide(bucket, path)))
      throw denied(422, 'invalid_request', 'The sides of the picture are too long')
    // PUT replaces by itself, POST just with the header.
    const replace = request.method === 'PUT' || request.headers['x-upsert'] === 'true'
    const file = await store(person, bucket, path, mime, bytes.length, replace)
    try {
      // The file is recorded already, so after a failed write the record must go again, or it
      // would point to bytes that are missing or cut short. `flush` has them on the disk before
      // the answer goes out.
      await writeFile(disk.pathOf(file), bytes, { flush: true })
    } catch (error) {
      // A failure here is swallowed, so that the error of the write is the one reported.
      await as(person, query => query('select app.remove_files($1, $2)', [bucket, [path]])).catch(() => {})
      throw error
    }
    return { status: 200, json: { Id: file, Key: `${bucket}/${path}` } }
  }

  // A function's name can't be a query parameter, so it becomes part of the text. `bucket` must
  // therefore be a key of `signable`, which `answer` checks before it calls `sign`.
  const readable = (person: Person, bucket: string, paths: string[]) =>
    as(person, query => query(`select * from ${signable[bucket]}($1)`, [paths]))

  function signed(file: Row, seconds: number) {
    // Missing, 0 or no number gives 60 seconds. Then the bounds hold: -5 becomes 1, and a million
    // becomes 604,800.
    const life = Math.min(Math.max(Math.trunc(seconds) || 60, 1), week)
    const { mime, held } = file
    // `sendSigned` goes by the token and not by the path, so what it needs is in here. `life` goes
    // along because `exp` alone doesn't tell how long the link was meant to last.
    const token = tokens.sign({ file: file.file, mime, held, life, exp: nowInSeconds() + life })
    // Piece by piece, so that slashes stay slashes: `a b/c` becomes `a%20b/c`.
    return `/object/sign/${file.bucket}/${file.path.split('/').map(encodeURIComponent).join('/')}?token=${token}`
  }

  async function sign(request: Request, bucket: string, path: string): Promise<Answer> {
    const { expiresIn, paths } = (await request.json()) as Row
    const asked: string[] = path ? [path] : paths
    // Looked up by path, so the answers keep the order of `asked` whatever the order of the rows,
    // with an error where a row is missing.
    const files = new Map((await readable(request.person(), bucket, asked)).map(file => [file.path, file]))
    const answers = asked.map(name => {
      const file = files.get(name)
      const error = 'Either the object does not exist or you do not have access to it'
      return file
        ? { path: name, error: null, signedURL: signed(file, expiresIn) }
        : { path: name, error, signedURL: null }
    })
    // A single path fails as a whole; a list succeeds and tells of each path by itself.
    if (path && !answers[0]!.signedURL) throw denied(400, 'not_found', 'Object not found')
    return { status: 200, json: path ? answers[0] : answers }
  }

  async function copy(request: Request): Promise<Answer> {
    const person = request.person()
    const { sourceKey, destinationKey } = (await request.json()) as Row
    const [file] = await as(person, query => query('select * from app.file_to_copy($1)', [sourceKey]))
    if (!file) throw missing()
    // The copy goes to `attachments` wherever the source lies, and it asks for no replacing.
    // `file.file` tells the database what it is a copy of.
    const made = await store(person, 'attachments', destinationKey, file.mime, file.size, false, file.file)
    await disk.copy(file.file, made)
    return { status: 200, json: { Id: made, Key: `attachments/${destinationKey}` } }
  }

  async function list(request: Request, bucket: string): Promise<Answer> {
    const { prefix, limit = 100, offset = 0 } = (await request.json()) as Row
    // `a/b/` becomes `a/b`, and `a/b/c.jpg` is then listed as `c.jpg`: the `+ 1` below skips the
    // slash.
    const folder = String(prefix ?? '').replace(/\/$/, '')
    const files = await as(request.person(), query =>
      query('select * from app.list_files($1, $2) limit $3 offset $4', [bucket, folder, limit, offset]),
    )
    const entry = (file: Row) => ({
      name: file.path.slice(folder.length + 1),
      id: file.file,
      created_at: file.created_at,
      updated_at: file.created_at,
      metadata: { size: file.size, mimetype: file.mime },
    })
    return { status: 200, json: files.map(entry) }
  }

  async function remove(request: Request, bucket: string): Promise<Answer> {
    const { prefixes } = (await request.json()) as Row
    const gone = await as(request.person(), query =>
      query('select app.remove_files($1, $2) as name', [bucket, prefixes]),
    )
    return { status: 200, json: gone }
  }

  async function sendSigned(request: Request): Promise<Answer> {
    const claims = tokens.read(request.query.get('token') ?? '')
    // A token that can't be read and one that names no file get the same answer.
    if (!claims?.file) throw denied(400, 'InvalidJWT', 'The link has expired')
    // A short-lived link is for a single look.
    const cache = Number(claims.life) > 60 ? `private, max-age=${claims.life}` : 'no-store'
    const name = request.query.get('download')
    return sendLinked(String(claims.file), claims, request.headers.range, {
      'cache-control': cache,
      ...(name !== null && { 'content-disposition': asDownload(name) }),
    })
  }

  async function sendPublic(request: Request, bucket: string, path: string): Promise<Answer> {
    // Readers needn't be signed in, so this query isn't run as a person. That the bucket is open
    // to all is checked by `answer`, not here.
    const [file] = await database.own(query =>
      query('select file, mime from app.stored_files where bucket = $1 and path = $2', [bucket, path]),
    )
    if (!file) throw missing()
    return disk.send(file.file, file.mime, request.headers.range, {
      'cache-control': 'public, max-age=31536000',
    })
  }

  async function answer(path: string, request: Request): Promise<Answer> {
    const { method } = request
    // `public/stickers/a/b` gives `public`, `stickers` and the name `a/b`.
    const [first = '', second = '', ...rest] = path.split('/')
    const name = rest.join('/')
    const reads = method === 'GET' || method === 'HEAD'
    if (reads && first === 'sign') return sendSigned(request)
    if (reads && first === 'public' && [...open, ...ours].includes(second))
      return sendPublic(request, second, name)
    if (method === 'POST' && first === 'sign' && Object.hasOwn(signable, second))
      return sign(request, second, name)
    if (method === 'POST' && first === 'copy') return copy(request)
    if (method === 'POST' && first === 'list') return list(request, second)
    // The paths to remove come in the body; an address with more than the bucket is no removal.
    if (method === 'DELETE' && !second) return remove(request, first)
    // Here the first part is the bucket and the rest the path. `link-pictures` is in neither list,
    // so an upload there ends as not found.
    if (
      (method === 'POST' || method === 'PUT') &&
      [...Object.keys(signable), ...open].includes(first) &&
      second
    ) {
      return upload(request, first, [second, ...rest].join('/'))
    }
    throw missing()
  }

  /** `path` follows `object/`. */
  return (path: string, request: Request) =>
    answer(path, request).catch(whereFull(denied(403, 'Unauthorized', 'VE007')))
}
