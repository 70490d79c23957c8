/*
 * Turns rows of the feed into posts with links that can be shown. The paths and poster ids of all
 * rows are gathered first and their links fetched together, then each post is put together from
 * the resulting maps without further requests. A file without a link is left out and its post
 * stays. The same cover building serves coversOf, for callers that have only paths.
 */
import { type FileLink, fileLinks, serviceObject } from '@/lib/backend/files'
import type { FeedCover, FeedPost, FeedReplier, FeedReply, FeedVideo } from '@/lib/messenger/areas/channels'
import { avatarUrl } from '@/providers/messenger/remote/core/avatars'
import type { Row } from '@/providers/messenger/remote/core/live'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { previewOf, storedLinks } from '@/providers/messenger/remote/message/attachments'

/**
 * Photos are keyed by their storage path, with previews under their own paths in the same map;
 * posters are keyed by file id.
 */
type Links = { photos: Map<string, string>; posters: Map<string, FileLink> }

async function linksOf({ db }: Remote, rows: Row[]): Promise<Links> {
  // A row whose poster can't be read as a file adds nothing, so the list holds only real ids.
  const posters = rows.flatMap(row => serviceObject(row.video_poster)?.id ?? [])
  // Only the first photo of a post becomes its cover, so only that one goes into the second list
  // of paths below. Posters may fail as a whole and leave an empty map, so films appear without a
  // picture; a failure of the photo links rejects.
  const photosOf = ({ photos }: Row): string[] => photos ?? []
  const [photos, films] = await Promise.all([
    storedLinks(
      db,
      rows.flatMap(photosOf),
      rows.flatMap(row => photosOf(row).slice(0, 1)),
    ),
    fileLinks(posters, false, db).catch(() => new Map()),
  ])
  return { photos, posters: films }
}

/**
 * Without a link for the photo itself there is no cover, even if its preview has one. The
 * preview's path and url are added together or not at all.
 */
function coverOf(path: string | undefined, links: Links['photos']): FeedCover | undefined {
  const url = path && links.get(path)
  if (!url) return undefined
  const previewPath = previewOf(path)
  const previewUrl = links.get(previewPath)
  return { path, url, ...(previewUrl && { previewPath, previewUrl }) }
}

function videoOf({ message_id, video_poster, video_duration_ms }: Row, links: Links['posters']) {
  const poster = serviceObject(video_poster)
  const durationMs = typeof video_duration_ms === 'number' ? video_duration_ms : undefined
  // Either sign is enough to make it a film: a poster without a duration counts, and so does a
  // duration of 0 without a poster. With neither, the post has no video.
  if (!poster && durationMs === undefined) return undefined
  const link = poster && links.get(poster.id)
  // A link that names a message is used only for that message, so a poster belonging to another
  // post isn't shown here. A link that names none is accepted.
  const isHere = link && (!link.message || link.message === message_id)
  return { durationMs, ...(isHere && { posterId: poster.id, posterUrl: link.url }) } satisfies FeedVideo
}

/**
 * The name falls back to author and then to empty text, so the result always has one.
 */
const replierOf = ({ db }: Remote, row: Row): FeedReplier => ({
  name: row.name ?? row.author ?? '',
  avatarUrl: avatarUrl(db, row.avatar_path),
  avatarColor: row.avatar_color ?? undefined,
})

const replyOf = (remote: Remote, row: Row): FeedReply => ({
  ...replierOf(remote, row),
  id: row.id,
  authorId: row.author_id ?? '',
  body: row.body ?? '',
  createdAt: row.created_at,
})

/** Servers without likes have no column for them. */
function talkOf(remote: Remote, row: Row): Partial<FeedPost> {
  // Undefined means that the column isn't there, and then none of these fields are set. A null in
  // likes is a column without a value and counts as 0, while null in comments is kept, since it
  // means that comments are off.
  if (row.likes === undefined) return {}
  return {
    likes: row.likes ?? 0,
    liked: Boolean(row.liked),
    comments: row.comments ?? null,
    reposts: row.reposts ?? 0,
    ...(row.top_reply && { topReply: replyOf(remote, row.top_reply) }),
    ...(Array.isArray(row.repliers) && { repliers: row.repliers.map(each => replierOf(remote, each)) }),
  }
}

/** What shows these photos small, by their paths; a photo without a link has nothing. */
export async function coversOf({ db }: Remote, paths: string[]): Promise<Map<string, FeedCover>> {
  // Each path is given twice, as a photo and as one that is shown small, because here every photo
  // is a cover.
  const links = await storedLinks(db, paths, paths)
  return new Map(
    paths.flatMap(path => {
      const cover = coverOf(path, links)
      return cover ? [[path, cover]] : []
    }),
  )
}

/** The posts with links for all that they show; a photo without one is left out. */
export async function feedPostsOf(remote: Remote, rows: Row[]): Promise<FeedPost[]> {
  // One round for the whole page, so 40 posts don't make 40 requests for links.
  const links = await linksOf(remote, rows)
  return rows.map(row => {
    const paths: string[] = row.photos ?? []
    return {
      id: row.message_id,
      conversationId: row.conversation_id,
      handle: row.handle,
      title: row.title,
      avatarUrl: avatarUrl(remote.db, row.avatar_path),
      subscribers: row.subscribers ?? 0,
      joined: Boolean(row.joined),
      protected: Boolean(row.protected),
      body: row.body ?? '',
      kind: row.message_type ?? 'text',
      createdAt: row.created_at,
      views: row.views ?? 0,
      photos: paths.flatMap(path => links.photos.get(path) ?? []),
      cover: coverOf(paths[0], links.photos),
      video: videoOf(row, links.posters),
      translation: row.translation,
      badge: row.badge ?? null,
      forwardComment: row.forward_comment || undefined,
      forwardedName: row.forwarded_name || undefined,
      stickers: row.stickers?.length ? row.stickers : undefined,
      ...talkOf(remote, row),
    }
  })
}
