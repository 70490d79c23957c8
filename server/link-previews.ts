// The function `link-preview`: what the page behind a link says of itself, read once for everybody.
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { Tokenizer, TokenizerMode } from 'parse5'
import { MOST_POINTS } from '../interface/src/lib/media/image-size'
import { cutText } from '../interface/src/lib/text/cut'
import type { Database, Query, Row } from './database'
import type { Disk } from './disk'
import { fileType } from './file-type'
import { openOutside } from './outside'
import { refused } from './refusal'
import { inTurn } from './turns'
import type { Request } from './web'

/**
 * For the page and for its picture separately, so one preview can wait for about twice this.
 */
const patienceMs = 5000
const mostBytes = { page: 512 * 1024, picture: 8 * 1024 * 1024 }
/** The part that a card shows. */
const pictureSize = { width: 1024, height: 576, fit: 'cover', withoutEnlargement: true } as const
const longestAddress = 2000

/** In these a `<` opens no other tag. */
const textModes = new Map([
  ['title', TokenizerMode.RCDATA],
  ['textarea', TokenizerMode.RCDATA],
  ['style', TokenizerMode.RAWTEXT],
  ['script', TokenizerMode.SCRIPT_DATA],
])

/** The first `<title>` and the first of each `<meta>`, by name. */
function marksOf(html: string): Map<string, string> {
  const marks = new Map<string, string>()
  // Null outside a title, a text inside one; so letters elsewhere in the page are passed over.
  let title: string | null = null
  const add = ({ chars }: { chars: string }) => {
    if (title !== null) title += chars
  }
  const skip = () => {}
  const tokenizer = new Tokenizer(
    {},
    {
      onStartTag({ tagName, attrs }) {
        // The tokenizer works without a parser, which would otherwise switch its state. Without
        // this line a `<title>` inside a script's string would count as the page's own.
        tokenizer.state = textModes.get(tagName) ?? tokenizer.state
        if (tagName === 'title') title = ''
        if (tagName !== 'meta') return
        const given = new Map(attrs.map(({ name, value }) => [name, value]))
        // `property` goes before `name`, and lower case lets `OG:Title` be found as `og:title`.
        const name = (given.get('property') ?? given.get('name') ?? '').toLowerCase()
        const content = given.get('content')
        // An empty content doesn't take the place, so a later tag of the same name can still fill
        // it.
        if (content && !marks.has(name)) marks.set(name, content)
      },
      onEndTag({ tagName }) {
        if (tagName !== 'title' || title === null) return
        if (!marks.has('title')) marks.set('title', title)
        // Text is stored only at the end tag: a title that is still open where the page was cut
        // off is left out.
        title = null
      },
      onCharacter: add,
      onWhitespaceCharacter: add,
      onNullCharacter: skip,
      onComment: skip,
      onDoctype: skip,
      onEof: skip,
    },
  )
  tokenizer.write(html, true)
  return marks
}

function decode(bytes: Buffer, type: string): string {
  // As latin1 each byte becomes one character, so the ASCII of a `<meta>` can be read before the
  // encoding is known. The header's charset goes before that of the page.
  const head = bytes.subarray(0, 4096).toString('latin1')
  const named = /charset=["']?([\w-]+)/i.exec(type) ?? /<meta[^<>]{0,300}charset=["']?([\w-]+)/i.exec(head)
  try {
    return new TextDecoder(named?.[1]).decode(bytes)
  } catch {
    // A name that `TextDecoder` doesn't know makes it throw; the page is then read as UTF-8, as it
    // is when none is named.
    return new TextDecoder().decode(bytes)
  }
}

function pictureAt(address: string, page: URL): string | null {
  if (!address || !URL.canParse(address, page.href)) return null
  const { protocol, href } = new URL(address, page)
  return /^https?:$/.test(protocol) && href.length <= longestAddress ? href : null
}

async function startOf(answer: IncomingMessage, most: number): Promise<Buffer> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of answer) {
    parts.push(part)
    size += part.length
    // Leaving the loop destroys the stream, so the rest isn't downloaded. The last part may go
    // beyond `most` and is cut below.
    if (size >= most) break
  }
  return Buffer.concat(parts).subarray(0, most)
}

// On threads that also read files.
const drawing = inTurn(1, false)

/** Made small, so that whoever sees the card asks us for it alone; null where there is none to be had. */
async function readPicture(address: string, trusted: readonly string[]): Promise<Buffer | null> {
  const { answer } = await openOutside(address, AbortSignal.timeout(patienceMs), trusted, 'image/*')
  // With another status the limit is 0: the loop ends at the first part, the bytes are empty and
  // no picture comes of them.
  const bytes = await startOf(answer, answer.statusCode === 200 ? mostBytes.picture : 0)
  // The bytes decide, whatever type the answer claims.
  if (!fileType(bytes).mime.startsWith('image/')) return null
  const { default: sharp } = await import('sharp')
  // Turned first, by the orientation that the camera noted, or width and height would be cut the
  // wrong way round. A picture with more than `MOST_POINTS` fails before it is unpacked, and one
  // smaller than the card isn't enlarged.
  return drawing('', () =>
    sharp(bytes, { limitInputPixels: MOST_POINTS })
      .rotate()
      .resize(pictureSize)
      .webp({ quality: 75 })
      .toBuffer(),
  )
}

/** Null: no page, or one that says nothing. */
async function readPage(address: string, trusted: readonly string[]): Promise<Row | null> {
  const { url, answer } = await openOutside(address, AbortSignal.timeout(patienceMs), trusted)
  const type = answer.headers['content-type'] ?? ''
  if (answer.statusCode !== 200 || !/^(text\/html|application\/xhtml\+xml)\b/i.test(type)) {
    // Nobody reads this body, so the connection has to be ended here.
    answer.destroy()
    return null
  }
  const marks = marksOf(decode(await startOf(answer, mostBytes.page), type))
  const text = (names: string[], longest: number) => {
    // The names stand in order of preference, and one with nothing but white space is passed over.
    // Line breaks become single spaces: 'Two', a break and 'words' give 'Two words'.
    const found = names.map(name => (marks.get(name) ?? '').replace(/\s+/g, ' ').trim()).find(Boolean)
    return found ? cutText(found, 0, longest) : null
  }
  const title = text(['og:title', 'title'], 300)
  const picture = pictureAt(marks.get('og:image')?.trim() ?? '', url)
  // A description alone makes no card.
  if (!title && !picture) return null
  const site = text(['og:site_name'], 300) ?? url.hostname
  return { title, description: text(['og:description', 'description'], 500), picture, site }
}

export function linkPreview({ as, own }: Database, disk: Disk, trusted: readonly string[]) {
  // The reads under way, by address, so that those who ask meanwhile wait for the same one.
  const reading = new Map<string, Promise<Row>>()

  /** Where the server has its own copy. */
  async function copyOf(address: string | null): Promise<string | null> {
    // A picture that can't be had costs only the picture: the card is still kept with its title.
    const picture = address && (await readPicture(address, trusted).catch(() => null))
    if (!picture) return null
    const file = randomUUID()
    const path = `${file}.webp`
    // Written before its row, so that a row never names a file that isn't there.
    await writeFile(disk.pathOf(file), picture, { flush: true })
    const sql = `insert into app.stored_files (bucket, path, mime, size, file)
      values ('link-pictures', $1, 'image/webp', $2, $3)`
    await own(query => query(sql, [path, picture.length, file]))
    return path
  }

  const known = async (query: Query, address: string) => {
    // A success stays fresh for good, a failure for one day by the server's clock. A row without
    // `url` counts as nothing known.
    const sql = `select *, not failed or fetched_at > app.now() - interval '1 day' as fresh
      from link_preview_cached($1) where url is not null`
    const [row] = await query(sql, [address])
    return row?.fresh ? row : null
  }

  async function read(address: string): Promise<Row> {
    // Somebody else may have had it read since it was looked for.
    const since = await own(query => known(query, address))
    if (since) return since
    // An error becomes null and is kept below as a failure, so the page isn't asked again with
    // each view of the link.
    const found = await readPage(address, trusted).catch(() => null)
    const sql = `insert into link_previews (url, title, description, image_url, site_name, failed)
      values ($1, $2, $3, $4, $5, $6)
      on conflict (url) do update set title = excluded.title, description = excluded.description,
        image_url = excluded.image_url, site_name = excluded.site_name, failed = excluded.failed,
        parser = excluded.parser, fetched_at = excluded.fetched_at
      returning *`
    const { title, description, site } = found ?? {}
    const picture = await copyOf(found?.picture)
    // Decided after the copying: a page that offers only a picture has failed if that couldn't be
    // copied.
    const failed = !title && !picture
    const [kept] = await own(query => query(sql, [address, title, description, picture, site, failed]))
    return kept!
  }

  return async (request: Request, { url }: Row) => {
    const person = request.person()
    const address = String(url ?? '')
    const kept = await as(person, query => known(query, address))
    const shown = ({ fresh: _, ...preview }: Row) => ({ preview: preview.failed ? null : preview })
    if (kept) return shown(kept)
    // Answered without a try being counted or a row being kept.
    if (!URL.canParse(address) || address.length > longestAddress) return { preview: null }
    // Only somebody who would start a read uses up a try; those who join one don't.
    if (!reading.has(address)) {
      const [tried] = await own(query => query("select app.may_try('read_pages', $1) as may", [person.id]))
      if (!tried!.may) throw refused('too_many', 429)
    }
    // Looked up again, as another request may have begun the read during the wait above. Nothing
    // is awaited between here and `set`, so two can't both start one.
    const work = reading.get(address) ?? read(address)
    reading.set(address, work)
    try {
      return shown(await work)
    } finally {
      // By now the row is kept and `known` finds it. After an error the entry has to go as well,
      // or everybody later would get the same error.
      reading.delete(address)
    }
  }
}
