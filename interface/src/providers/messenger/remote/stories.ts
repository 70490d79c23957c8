/*
 * Reads, marks, adds and removes stories for the person who is signed in. Both lists take rows
 * from a backend function and then trade the file paths in them for signed links, asking just for
 * links that aren't known yet. Adding stores the file first and the row after it, so that no row
 * points to a file that was never stored. Removing goes the other way: the row first, then its
 * file.
 */
import { knownLinks, rememberLinks } from '@/lib/backend/signed-links'
import { inChunks } from '@/lib/chunks'
import { areaEpoch } from '@/lib/messenger/account-scope'
import type { StoriesApi } from '@/lib/messenger/areas/stories'
import { cutText } from '@/lib/text/cut'
import { answerOf } from './core/answer'
import { avatarUrl } from './core/avatars'
import type { Row } from './core/live'
import { newPath, photoFile, removeStored, storeFile } from './core/photo-queue'
import type { Remote } from './core/remote'
import { withFiles } from './core/with-files'
import { signPaths } from './message/attachments'

const bucket = 'stories'
const CAPTION_LENGTH = 200
const SIGNED_AT_ONCE = 100

/**
 * The map lacks each path that got no link, so callers must reckon with undefined. Nulls and
 * repeated paths are dropped before anything is asked.
 */
async function storyLinks({ db }: Remote, paths: (string | null)[]): Promise<Map<string, string>> {
  const wanted = [...new Set(paths.filter(path => path !== null))]
  const links = knownLinks(wanted)
  const unknown = wanted.filter(path => !links.has(path))
  // The chunks go one after another: 250 unknown paths make three requests, for 100, 100 and 50.
  for (const chunk of inChunks(unknown, SIGNED_AT_ONCE)) {
    const found = await signPaths(db, chunk, bucket)
    // A chunk that fails costs its own links alone; the other chunks still count.
    if (!found) continue
    for (const [path, link] of found) links.set(path, link)
    rememberLinks(found)
  }
  return links
}

export const stories = (remote: Remote) => {
  const { db, me } = remote
  return {
    async listStories() {
      const rows = await answerOf<Row[] | null>(db.rpc('list_stories'))
      const links = await storyLinks(
        remote,
        rows.map(row => row.cover_path),
      )
      // An author whose cover has no link stays in the list, with coverUrl undefined.
      return rows.map(row => ({
        authorId: row.author_id,
        velmoId: row.velmo_id,
        displayName: row.display_name,
        avatarColor: row.avatar_color,
        avatarUrl: avatarUrl(db, row.avatar_path),
        decoration: row.decoration,
        coverUrl: links.get(row.cover_path),
        total: row.total ?? 0,
        unseen: row.unseen ?? 0,
        lastAt: row.last_at,
        mine: row.author_id === me.id,
      }))
    },

    async authorStories(userId) {
      const rows = await answerOf<Row[] | null>(db.rpc('author_stories', { p_author: userId }))
      const links = await storyLinks(
        remote,
        rows.map(row => row.storage_path),
      )
      // A story can't be shown without its file, so a row without a link is left out: three rows
      // with one link missing give two stories, in the same order.
      return rows.flatMap(row => {
        const url = links.get(row.storage_path)
        if (!url) return []
        return {
          id: row.id,
          kind: row.kind,
          url,
          width: row.width ?? undefined,
          height: row.height ?? undefined,
          durationMs: row.duration_ms ?? undefined,
          caption: row.caption || undefined,
          createdAt: row.created_at,
          seen: row.seen,
          views: row.views ?? 0,
        }
      })
    },

    async seeStory(id) {
      // Promise.resolve makes a full promise of the call, so that catch can be used. A failure is
      // dropped: the story then just isn't marked as seen.
      await Promise.resolve(db.rpc('see_story', { p_story: id })).catch(() => {})
    },

    async addStory(photo, caption = '') {
      // Taken before the first await, so that a change of account during any later step is
      // noticed.
      const epoch = areaEpoch()
      const { data } = await db.auth.getSession()
      // The client speaks for whoever is signed in now, which needn't be who made the story.
      if (data.session?.user.id !== me.id) throw new Error('no_session')
      const file = await photoFile(photo)
      const path = newPath(`${me.id}/`, 'jpg')
      const remove = () => removeStored(db, [path], bucket)
      try {
        await storeFile(db, path, file, { bucket })
        // Thrown inside the try, so that the catch below also removes the file that was just
        // stored.
        if (epoch !== areaEpoch()) throw new Error('account_left')
      } catch (error) {
        // A failed removal is swallowed, or it would hide the error that matters to the caller.
        await remove().catch(() => {})
        throw error
      }
      // The caption is trimmed before it is cut, and an empty result becomes null: '   ' is stored
      // as null.
      const row = {
        author_id: me.id,
        kind: 'photo',
        storage_path: path,
        width: photo.width,
        height: photo.height,
        caption: cutText(caption.trim(), 0, CAPTION_LENGTH) || null,
      }
      // The path was made for this story, so looking for it shows whether the row got in when the
      // answer to the insert was lost.
      const { id } = await withFiles<Row>({
        use: () => db.from('stories').insert(row).select('id').single(),
        find: () => db.from('stories').select('id').eq('storage_path', path).maybeSingle(),
        remove,
      })
      return String(id)
    },

    async removeStory(id) {
      // The path has to be read before the row is deleted, as nothing else here knows it.
      const { data: story } = await db.from('stories').select('storage_path').eq('id', id).maybeSingle()
      // Deleting no row is no error for the database, so the ids that come back tell whether
      // anything went. With none, the file stays too.
      const gone = await answerOf(db.from('stories').delete().eq('id', id).select('id'))
      if (!gone.length) throw new Error('story_not_removed')
      // The row is gone by now, so a file that can't be removed doesn't make the call fail.
      if (story?.storage_path) await removeStored(db, [story.storage_path], bucket).catch(() => {})
    },
  } satisfies StoriesApi
}
