// The sticker tools: cut pictures out of their ground, draw stickers, and cut films into clips.
import { randomUUID } from 'node:crypto'
import type { Accounts } from '../accounts'
import { fileType } from '../file-type'
import { notSignedIn, Refusal, refused } from '../refusal'
import { inTurn } from '../turns'
import type { Answer, Request } from '../web'
import { readPiece, readWishes } from './params'

const SOURCE_BYTES = 25 * 1024 * 1024
const PICTURE_BYTES = 12 * 1024 * 1024
const MOST_JOBS = 10
const KEPT_MS = 3_600_000
const MOST_KEPT = 100

const PICTURES = ['image/jpeg', 'image/png', 'image/webp', 'image/avif']

type Job = (source: Buffer, request: Request, person: string) => Promise<unknown>
type Cutout = { person: string; at: number; image: Buffer }

/**
 * Returns the handler for all the tools. Cut pictures live in the memory of this call, so a
 * restart loses them and `make` then answers `cutout_expired`.
 */
export function stickerTools(people: Accounts) {
  /** By id, the oldest first. */
  const cutouts = new Map<string, Cutout>()
  // Loaded with the first job: few servers of a test have one.
  const drawing = () => import('./draw')
  const films = () => import('./films')

  function pictureIn(bytes: Buffer): Buffer {
    if (bytes.length > PICTURE_BYTES) throw refused('too_big', 413)
    if (!PICTURES.includes(fileType(bytes).mime)) throw refused('bad_media', 422)
    return bytes
  }

  function keep(person: string, image: Buffer): string {
    const id = randomUUID()
    cutouts.set(id, { person, at: Date.now(), image })
    // A Map runs in order of insertion. At 101 the first is deleted, then the size fits and just
    // those past the hour go.
    for (const [old, { at }] of cutouts)
      if (cutouts.size > MOST_KEPT || at < Date.now() - KEPT_MS) cutouts.delete(old)
    return id
  }

  function kept(person: string, id: string): Buffer {
    const found = cutouts.get(id)
    // An id that isn't there has no `person`, so unknown ids, somebody else's and old ones get the
    // same answer. The age is checked here too, because `keep` clears up just when a new one
    // comes.
    if (found?.person !== person || found.at < Date.now() - KEPT_MS) throw refused('cutout_expired', 410)
    return found.image
  }

  const jobs: Record<string, Job> = {
    async cutout(source, _, person) {
      const { image, width, height } = await (await drawing()).cutOut(pictureIn(source))
      return { id: keep(person, image), image: image.toString('base64'), width, height }
    },

    async make(source, { headers }, person) {
      const wishes = readWishes(headers['x-sticker-params'])
      const { isFilm, moveSticker } = await films()
      const { mime } = fileType(source)
      // With a cutout the source isn't drawn, even when it is a film.
      const animated = !wishes.cutout && isFilm(mime)
      const image = animated
        ? await moveSticker(source, mime, wishes)
        : await (await drawing()).drawSticker(
            wishes.cutout ? kept(person, wishes.cutout) : pictureIn(source),
            wishes,
          )
      return { image: image.toString('base64'), animated }
    },

    async clip(source, { headers }) {
      const piece = readPiece(headers['x-sticker-params'])
      const { cutClip, isFilm } = await films()
      const { mime } = fileType(source)
      if (!isFilm(mime)) throw refused('bad_media', 422)
      const { video, poster, ...rest } = await cutClip(source, mime, piece)
      return { ...rest, video: video.toString('base64'), poster: poster.toString('base64') }
    },
  }

  const inLine = inTurn(2, false)
  const held = inTurn(2, false)
  let running = 0
  // Jobs that still wait count too, since `running` grows before `inLine` is called.
  function needRoom() {
    if (running >= MOST_JOBS) throw refused('busy', 503)
  }

  return async (name: string, request: Request): Promise<Answer> => {
    // Own keys only, so `constructor` as a name is not found.
    const job = request.method === 'POST' && Object.hasOwn(jobs, name) && jobs[name]
    if (!job) throw refused('not_found', 404)
    const account = await people.signedIn(request.person())
    if (!account) throw notSignedIn()
    needRoom()
    // Reading is keyed by the account. A body over the limit gets the same `too_big` as a picture
    // that is too large.
    const source = await held(account.id, () => request.bytes(SOURCE_BYTES)).catch(error => {
      throw error instanceof Refusal && error.status === 413 ? refused('too_big', 413) : error
    })
    // Asked again, because others may have begun while the body came. No `await` stands between
    // this and `running++`, so nobody slips in.
    needRoom()
    running++
    try {
      // Inside the `try`, so that a refusal gives the place back as well.
      if (!(await people.mayTry('sticker_jobs', account.id))) throw refused('too_many', 429)
      return { status: 200, json: await inLine('', () => job(source, request, account.id)) }
    } finally {
      running--
    }
  }
}
