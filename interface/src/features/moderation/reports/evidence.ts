/*
 * Reads the files and messages that belong to a report and gives each file a link that can be
 * opened. Rows come from the server first, then `linksOf` fetches the links for all their paths at
 * once, and the rows are turned into `Evidence` with them. A file without a link is left out.
 */
import { backendClient } from '@/lib/backend/client'
import { fileLinksOnce, serviceObject } from '@/lib/backend/files'
import { type ContextRow, type EvidenceRow, read } from '../staff'

/** How long the links of photos and recordings live. */
const LINK_SECONDS = 600

export type Evidence = {
  /** Stays the same under each new link. */
  path: string
  url: string
  poster?: string
  kind: 'image' | 'video' | 'audio' | 'file'
  name?: string
}

type Paths = (string | null | undefined)[]

/**
 * No paths, no request. Entries that come back without a path or a link are dropped, so a lookup
 * later finds nothing for them.
 */
async function signPhotos(paths: string[]): Promise<(readonly [path: string, url: string])[]> {
  if (!paths.length) return []
  const { data } = await backendClient!.storage.from('attachments').createSignedUrls(paths, LINK_SECONDS)
  return (data ?? []).flatMap(({ path, signedUrl }) =>
    path && signedUrl ? [[path, signedUrl] as const] : [],
  )
}

/** Kept nowhere: what is erased must not be found by a link from before. */
async function linksOf(all: Paths) {
  // Films and posters may share a path or have none: each is asked for once, and empty ones not at
  // all.
  const paths = [...new Set(all.filter(path => typeof path === 'string' && path !== ''))] as string[]
  const objects = paths.flatMap(path => serviceObject(path)?.id ?? [])
  // Each half catches its own failure, so that photos still show when the other links can't be
  // had, and the other way round.
  const [signed, links] = await Promise.all([
    signPhotos(paths.filter(path => !serviceObject(path))).catch(() => []),
    fileLinksOnce(objects).catch(() => new Map<string, { url: string }>()),
  ])
  const photos = new Map(signed)
  // Gives undefined for a path that got no link; callers rely on that.
  return (path: string | null | undefined) => {
    const object = serviceObject(path)
    return object ? links.get(object.id)?.url : photos.get(path ?? '')
  }
}

/**
 * The mime type goes first, and the message type helps out when it says little: no mime with
 * 'voice' gives 'audio', no mime with 'image' gives 'file'.
 */
function kindOf(mime = '', type?: string | null): Evidence['kind'] {
  if (mime.startsWith('image/')) return 'image'
  if (mime.startsWith('video/')) return 'video'
  return mime.startsWith('audio/') || type === 'voice' || type === 'audio' ? 'audio' : 'file'
}

type LinkOf = Awaited<ReturnType<typeof linksOf>>

/**
 * Gives one item or none, for use with `flatMap`. A missing poster costs only the poster.
 */
function evidenceOf(row: EvidenceRow, linkOf: LinkOf, type?: string | null): Evidence[] {
  const { storage_path: path, mime, poster_path, file_name } = row
  const url = linkOf(path)
  if (!path || !url) return []
  return [
    { path, url, poster: linkOf(poster_path), kind: kindOf(mime ?? '', type), name: file_name ?? undefined },
  ]
}

const pathsOf = (rows: EvidenceRow[]): Paths => rows.flatMap(row => [row.storage_path, row.poster_path])

export type ContextMessage = Pick<ContextRow, 'stickers'> & {
  id: string
  type: string
  body: string
  at: string
  media: Evidence[]
}

/** What a reported message shows; null: it had nothing. */
export async function readMedia(report: string, type?: string | null): Promise<Evidence[] | null> {
  const rows = await read('mod_report_media', { p_report: report })
  // Null and an empty list differ: null means no files at all, an empty list means files whose
  // links all failed, which `useEvidence` shows as an error.
  if (!rows.length) return null
  const linkOf = await linksOf(pathsOf(rows))
  return rows.flatMap(row => evidenceOf(row, linkOf, type))
}

/**
 * A message with several files comes as several rows. Two rows of one message and one of another,
 * without a file, give two messages with up to two and no media. The map keeps the order in which
 * the ids first appear.
 */
function groupByMessage(rows: ContextRow[], linkOf: LinkOf): ContextMessage[] {
  const messages = new Map<string, ContextMessage>()
  for (const row of rows) {
    const { message_id: id, message_type: type, body, stickers, created_at: at } = row
    const message = messages.get(id) ?? {
      id,
      type: type ?? 'text',
      body: body ?? '',
      stickers,
      at,
      media: [],
    }
    message.media.push(...evidenceOf(row, linkOf, type))
    messages.set(id, message)
  }
  return [...messages.values()]
}

/** The latest that a reported person has written where they were reported. */
export async function readContext(report: string): Promise<ContextMessage[]> {
  const rows = await read('mod_report_context', { p_report: report, p_limit: 15 })
  return groupByMessage(rows, await linksOf(pathsOf(rows)))
}
