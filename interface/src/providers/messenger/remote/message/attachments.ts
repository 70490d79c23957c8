/*
 * Turns the stored media rows of messages into attachments the chat can show, each with a link to
 * its file. A page's rows are put in order, other people's view-once media is sealed without a
 * link, and the rest get theirs together from two sources: signed links for files in the bucket,
 * file links for service objects. Signed links and previews found missing are remembered between
 * calls, so later pages ask only for what is unknown. Sealed media gets its link when openSealed
 * is called.
 */
import type { BackendClient } from '@/lib/backend/client'
import { type FileLink, fileLinks, fileLinksOnce, serviceObject } from '@/lib/backend/files'
import {
  forgetLink,
  knownLinks,
  knownMissing,
  rememberLinks,
  rememberMissing,
} from '@/lib/backend/signed-links'
import { inChunks } from '@/lib/chunks'
import { dropPhoto } from '@/lib/media/photos'
import type { Attachment } from '@/lib/messenger/records/message'
import { serverNow } from '@/lib/server-time'
import { pause } from '@/lib/timers'
import { answerOf } from '@/providers/messenger/remote/core/answer'
import { climbDown } from '@/providers/messenger/remote/core/ladder'
import type { Row } from '@/providers/messenger/remote/core/live'
import { schemaError } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { attachmentRungs } from './columns'

/** The bucket of photos and recordings; its links are signed. */
export const ATTACHMENTS = 'attachments'
export const SIGNED_URL_TTL = 604_800
export const VIEW_ONCE_TTL_S = 60

const AT_ONCE = 100
const SIDE_BY_SIDE = 3
const AGAIN_AFTER_MS = 1000
const JUST_NOW_MS = 300_000

/** Where a photo's small picture is stored. */
export const previewOf = (path: string) => `${path}.p.jpg`

/** Its preview may still be on its way. File names begin with the time of the upload. */
export function justUploaded(path: string): boolean {
  // A path such as `a/1700000000000-b.jpg` yields 1700000000000 and counts as new until 300,000 ms
  // (five minutes) after that. A name without leading digits and a hyphen counts as old.
  const stamp = /^\d+(?=-)/.exec(path.split('/').at(-1)!)?.[0]
  return stamp !== undefined && serverNow() - Number(stamp) < JUST_NOW_MS
}

/**
 * Rows read without a position count as 0, and since the sort is stable they keep the order they
 * came in.
 */
const inOrder = (rows: Row[]) => rows.toSorted((a, b) => (a.position ?? 0) - (b.position ?? 0))

/** Somebody else's view-once media: it gets an address only when it is opened. */
const sealedViewOnce = (row: Row, myId: string) => row.view_once === true && row.sender_id !== myId

/**
 * Keeps the object id or the path, since openSealed needs one of them to get a link later.
 */
export function sealedAttachment(row: Row): Attachment {
  const object = serviceObject(row.storage_path)
  const shape = { url: '', mime: row.mime_type, ...measuresOf(row) }
  if (object) return { kind: object.ext === 'bin' ? 'file' : 'video', ...shape, objectId: object.id }
  return { kind: kindOf(row), ...shape, path: row.storage_path }
}

const kindOf = ({ mime_type }: Row) => (String(mime_type).startsWith('audio/') ? 'audio' : 'image')

const measuresOf = ({ width, height, duration_ms }: Row) => ({
  width: width ?? undefined,
  height: height ?? undefined,
  durationMs: duration_ms ?? undefined,
})

/**
 * Links and photos kept from earlier are dropped for the file and its preview, so that sealed
 * media isn't shown from them. Service objects have no bucket path to drop.
 */
function seal(rows: Row[]): Attachment[] {
  for (const { storage_path: path } of rows) {
    if (serviceObject(path)) continue
    for (const each of [path, previewOf(path)]) {
      forgetLink(each)
      dropPhoto(each)
    }
  }
  return rows.map(sealedAttachment)
}

/** New links; null: they could not be asked for. */
export async function signPaths(
  db: BackendClient,
  paths: string[],
  bucket = ATTACHMENTS,
): Promise<Map<string, string> | null> {
  // A rejected request becomes null like a refused one, so callers can tell a failed request from
  // a file that has no link.
  const { data } = await db.storage
    .from(bucket)
    .createSignedUrls(paths, SIGNED_URL_TTL)
    .catch(() => ({ data: null }))
  if (!data) return null
  return new Map(data.flatMap(({ path, signedUrl }) => (path && signedUrl ? [[path, signedUrl]] : [])))
}

/** Links of photos and recordings, and of the photos' previews, asked for only where none is known. */
export async function storedLinks(
  db: BackendClient,
  paths: readonly string[],
  photos: readonly string[],
): Promise<Map<string, string>> {
  const previews = new Set(photos.map(previewOf))
  const without = knownMissing([...previews])
  // Only previews are skipped as missing; the files themselves are asked for whenever no link is
  // known.
  const wanted = [...new Set([...paths, ...[...previews].filter(path => !without.has(path))])]
  const links = knownLinks(wanted)
  const unknown = wanted.filter(path => !links.has(path))

  async function sign(chunk: string[]) {
    const found = await signPaths(db, chunk)
    // Nothing may be marked missing here: a failed request says nothing about the files.
    if (!found) return
    for (const [path, link] of found) links.set(path, link)
    rememberLinks(found)
    // A fresh photo's preview isn't noted as missing, as it may be stored a moment later and would
    // then not be asked for.
    rememberMissing(chunk.filter(path => previews.has(path) && !links.has(path) && !justUploaded(path)))
  }

  // With 650 unknown paths there are seven chunks, six of 100 and a last of 50, sent in rounds of
  // three, three and one. A round starts when the one before has finished.
  for (const side of inChunks(inChunks(unknown, AT_ONCE), SIDE_BY_SIDE)) await Promise.all(side.map(sign))
  return links
}

function linksOf({ db }: Remote, rows: Row[]) {
  const pathsOf = (some: Row[]) => some.map(({ storage_path }) => String(storage_path))
  const photos = rows.filter(({ mime_type }) => String(mime_type).startsWith('image/'))
  return storedLinks(db, pathsOf(rows), pathsOf(photos))
}

/** Links of films, files and posters, by their objects' ids. */
async function objectLinksOf({ db }: Remote, rows: Row[]): Promise<Map<string, FileLink>> {
  const ids = rows.flatMap(({ storage_path, poster_path }) =>
    [storage_path, poster_path].flatMap(name => serviceObject(name)?.id ?? []),
  )
  // When these links fail, the map is empty: films and files are left out, but photos from the
  // bucket can still show.
  return fileLinks(ids, false, db).catch(() => new Map())
}

type Links = { stored: Map<string, string>; objects: Map<string, FileLink> }

async function allLinksOf(remote: Remote, rows: Row[]): Promise<Links> {
  const [stored, objects] = await Promise.all([
    linksOf(remote, rows.filter(inBucket)),
    objectLinksOf(remote, rows),
  ])
  return { stored, objects }
}

function objectAttachment(row: Row, messageId: string, links: Links['objects']): Attachment | null {
  const object = serviceObject(row.storage_path)!
  const link = links.get(object.id)
  // A link made for another message isn't used; one that names no message is accepted.
  if (!link || (link.message && link.message !== messageId)) return null
  const poster = serviceObject(row.poster_path)
  return {
    kind: object.ext === 'bin' ? 'file' : 'video',
    url: link.url,
    mime: row.mime_type,
    ...measuresOf(row),
    name: row.file_name ?? undefined,
    size: row.size_bytes ?? undefined,
    posterUrl: poster ? links.get(poster.id)?.url : undefined,
    posterId: poster?.id,
    objectId: object.id,
    downloadUrl: link.url,
  }
}

function attachmentOf(row: Row, messageId: string, { stored: links, objects }: Links): Attachment | null {
  const path: string = row.storage_path
  if (serviceObject(path)) return objectAttachment(row, messageId, objects)
  const url = links.get(path)
  if (!url) return null
  const previewPath = previewOf(path)
  const previewUrl = links.get(previewPath)
  return {
    kind: kindOf(row),
    url,
    path,
    mime: row.mime_type,
    ...measuresOf(row),
    ...(previewUrl && { previewUrl, previewPath }),
  }
}

const inBucket = ({ storage_path }: Row) => Boolean(storage_path) && !serviceObject(storage_path)

/** The media of many messages, by message id. What has no link is left out. */
export async function pageAttachments(remote: Remote, messages: Row[]): Promise<Map<string, Attachment[]>> {
  // The embedded media may be a list, a single row or null; wrapping and flattening makes a list
  // of each.
  const media = messages.map(row => ({
    id: row.id as string,
    sealed: sealedViewOnce(row, remote.me.id),
    rows: inOrder([row.message_attachments ?? []].flat()),
  }))
  // Sealed rows are taken out before links are asked for, so none is made for them here.
  const links = await allLinksOf(
    remote,
    media.flatMap(({ sealed, rows }) => (sealed ? [] : rows)),
  )
  const found = media.map(({ id, sealed, rows }): [string, Attachment[]] => [
    id,
    sealed ? seal(rows) : rows.flatMap(row => attachmentOf(row, id, links) ?? []),
  ])
  // A message left without attachments has no entry, so callers must expect a missing key.
  return new Map(found.filter(([, attachments]) => attachments.length))
}

/** What is stored of a message's media, in order. Fails when it can't be read. */
export async function attachmentRowsOf({ db }: Remote, messageId: string): Promise<Row[]> {
  const read = climbDown(attachmentRungs(), select =>
    db.from('message_attachments').select(select).eq('message_id', messageId),
  )
  return inOrder(await answerOf(read))
}

/** The same for a message that has just come or changed: asked once more, and empty when it can't be read. */
export async function heardMedia(remote: Remote, messageId: string): Promise<Row[]> {
  const read = () => attachmentRowsOf(remote, messageId)
  return read().catch(async error => {
    // A schema error would come back the same, so only other failures get a second try, one second
    // later.
    if (schemaError(error)) return []
    await pause(AGAIN_AFTER_MS)
    return read().catch(() => [])
  })
}

/** With a link that lives for a minute and is kept nowhere. */
export async function openSealed({ db }: Remote, attachment: Attachment): Promise<Attachment | null> {
  // Whatever link the attachment already had is the fallback; without one, a failure gives null.
  const old = attachment.url ? attachment : null
  const { objectId } = attachment
  if (objectId) {
    const links = await fileLinksOnce([objectId], db).catch(() => null)
    const url = links?.get(objectId)?.url
    const { posterUrl: _poster, downloadUrl: _download, ...film } = attachment
    return url ? { ...film, url } : old
  }
  if (!attachment.path) return old
  const { data } = await db.storage.from(ATTACHMENTS).createSignedUrl(attachment.path, VIEW_ONCE_TTL_S)
  const { previewUrl: _url, previewPath: _path, ...rest } = attachment
  return data ? { ...rest, url: data.signedUrl } : old
}
