/*
 * Keeps my GIFs as files in a bucket and as rows of `my_gifs`. The row holds no path: film and
 * poster are found from my id and the GIF's. Adding uploads the files first and saves the row
 * last, while removing deletes the row first and the files after, so a row isn't left pointing at
 * a film that was never there or has just gone. Reading joins the rows with freshly signed links.
 */
import { inChunks } from '@/lib/chunks'
import { MY_GIFS_LIMIT } from '@/lib/gifs/mine'
import type { GifsApi, SavedGif } from '@/lib/messenger/areas/gifs'
import { newUuid } from '@/lib/messenger/ids'
import { serverNowIso } from '@/lib/server-time'
import { answerOf, where } from './core/answer'
import type { Row } from './core/live'
import { missingTable, rpcFailure } from './core/refusals'
import { register } from './core/register'
import type { Remote } from './core/remote'

const COLUMNS = 'id, mime, width, height, duration_ms, size_bytes, has_sound, has_poster, created_at'
/**
 * Six hours. A list kept for longer holds links that no longer open and has to be asked for again.
 */
const LINK_SECONDS = 21_600
const LINKS_AT_ONCE = 100

export function gifs({ db, me }: Remote) {
  const bucket = () => db.storage.from('gifs')
  const filmOf = (id: string) => `${me.id}/${id}`
  const posterOf = (id: string) => `${filmOf(id)}.jpg`
  // Takes the poster's path along whether or not there is one. Failures are dropped: the row is
  // already gone or was never saved, and the caller has its own outcome to report.
  const remove = (id: string) =>
    bucket()
      .remove([filmOf(id), posterOf(id)])
      .catch(() => {})

  async function linksOf(paths: string[]): Promise<Map<string, string>> {
    const links = new Map<string, string>()
    for (const some of inChunks(paths, LINKS_AT_ONCE)) {
      const { data, error } = await bucket().createSignedUrls(some, LINK_SECONDS)
      if (error) throw error
      // A path without a link is left out of the map, and `myGifs` decides what that means.
      for (const { path, signedUrl } of data) if (path && signedUrl) links.set(path, signedUrl)
    }
    return links
  }

  async function upload(path: string, bytes: Uint8Array<ArrayBuffer>, contentType: string) {
    // Each path holds a new id and nothing is written over, so what lies there never changes and
    // may be cached for a year.
    const { error } = await bucket().upload(path, bytes, {
      contentType,
      cacheControl: '31536000',
      upsert: false,
    })
    if (error) throw error
  }

  return {
    async myGifs() {
      const asked = db
        .from('my_gifs')
        .select(COLUMNS)
        .order('created_at', { ascending: false })
        .limit(MY_GIFS_LIMIT)
      const rows: Row[] | null = await answerOf(asked).catch(where(missingTable, null))
      if (!rows) return null
      const posters = rows.filter(({ has_poster }) => has_poster).map(({ id }) => posterOf(id))
      const links = await linksOf([...rows.map(({ id }) => filmOf(id)), ...posters])
      // Without a link to its film a GIF is dropped from the list; without one to its poster it
      // stays, with null.
      return rows.flatMap((row): SavedGif[] => {
        const uri = links.get(filmOf(row.id))
        if (!uri) return []
        return [
          {
            id: row.id,
            uri,
            poster: links.get(posterOf(row.id)) ?? null,
            width: row.width,
            height: row.height,
            durationMs: row.duration_ms,
            size: Number(row.size_bytes) || 0,
            sound: row.has_sound,
            mime: row.mime,
            createdAt: row.created_at,
          },
        ]
      })
    },

    async addMyGif({ bytes, poster, file, posterFile, ...facts }) {
      // Made here rather than by the database, because the files need their paths before the row
      // exists.
      const id = newUuid()
      const { mime, uri, sound } = facts
      // Whole numbers of at least 1: 320.4 becomes 320, and 0 becomes 1. The duration may be 0.
      const width = Math.max(1, Math.round(facts.width))
      const height = Math.max(1, Math.round(facts.height))
      const durationMs = Math.max(0, Math.round(facts.durationMs))
      // If this fails nothing has been saved yet, and the error goes straight to the caller.
      await upload(filmOf(id), bytes, mime)
      // The film can do without.
      const pictured =
        poster &&
        (await upload(posterOf(id), poster.bytes, 'image/jpeg').then(
          () => poster,
          () => null,
        ))
      const given = {
        p_id: id,
        p_width: width,
        p_height: height,
        p_duration_ms: durationMs,
        p_sound: sound,
      }
      // The second function clears the files away after a refusal. A lost answer is another
      // matter, since the row may well be saved and would then need its film.
      await register(
        () => db.rpc('save_my_gif', given),
        () => remove(id),
      )
      // Shows the local `uri` and poster, so the GIF can be used without waiting for signed links.
      // A poster that failed to upload is null here, and its `posterFile` is left out.
      return {
        id,
        uri,
        poster: pictured?.uri ?? null,
        width,
        height,
        durationMs,
        size: bytes.length,
        sound,
        mime,
        createdAt: serverNowIso(),
        file,
        ...(pictured && { posterFile }),
      }
    },

    async removeMyGif(gifId) {
      const { error } = await db.from('my_gifs').delete().eq('id', gifId)
      // Thrown before any file is touched, so a GIF that couldn't be deleted still plays.
      if (error) throw rpcFailure(error)
      await remove(gifId)
    },
  } satisfies GifsApi
}
