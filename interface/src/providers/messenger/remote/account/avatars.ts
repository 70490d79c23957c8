/*
 * Keeps the pictures and films of a person or a conversation: files go to storage first, then a
 * database function enters them in the gallery. If that fails, `withFiles` gets the means to look
 * whether the entry was made after all and to remove the files. A backend without the gallery
 * functions gets a single picture, written into the row of the profile or conversation. The target
 * is 'me' or a conversation id, and folder, table and arguments all follow from it.
 */
import { withoutPlace } from '@/lib/media/without-place'
import type { AccountApi, AvatarItem, AvatarVideo } from '@/lib/messenger/areas/account'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import { request } from '@/lib/net/request'
import { answerOf, where } from '@/providers/messenger/remote/core/answer'
import { AVATARS, avatarUrl } from '@/providers/messenger/remote/core/avatars'
import type { Row } from '@/providers/messenger/remote/core/live'
import { newPath, photoFile, removeStored, storeFile } from '@/providers/messenger/remote/core/photo-queue'
import { missingFunction, type Refusal, rpcFailure } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { withFiles } from '@/providers/messenger/remote/core/with-files'

const bucket = AVATARS

/**
 * Takes the bytes at hand, or fetches them from the address. Everything but QuickTime is labelled
 * mp4, and `addAvatar` picks the file's ending by that label.
 */
async function videoFile({ uri, mime, file }: AvatarVideo): Promise<Blob> {
  const bytes = file ?? (await (await request(uri)).blob())
  const quickTime = mime === 'video/quicktime'
  return withoutPlace(new Blob([bytes], { type: quickTime ? mime : 'video/mp4' }))
}

type Galleries = Pick<
  AccountApi,
  'setAvatar' | 'addAvatar' | 'listAvatars' | 'setMainAvatar' | 'removeAvatar'
>

export function galleries({ db, me }: Remote): Galleries {
  const urlOf = (path: string | null | undefined) => avatarUrl(db, path) ?? ''
  const folderOf = (target: string) => (target === 'me' ? me.id : `c/${target}`)
  const conversationOf = (target: string) => (target === 'me' ? null : target)

  const rowsOf = (target: string) =>
    db.rpc('avatar_list', target === 'me' ? { p_user: me.id } : { p_conversation: target })

  // Uploads one after the other. If one fails, all paths are removed, those not reached included,
  // and a failure of that removal is swallowed so that the caller hears of the upload.
  async function store(files: [path: string, file: Blob][]) {
    const paths = files.map(([path]) => path)
    try {
      for (const [path, file] of files) await storeFile(db, path, file, { bucket })
    } catch (error) {
      await removeStored(db, paths, bucket).catch(() => {})
      throw error
    }
    return paths
  }

  /** Older backends know one picture for each, and no gallery. */
  async function addSingle(target: string, photo: Blob): Promise<string> {
    const folder = folderOf(target)
    // A name of its own for each upload leaves the former picture in place until the row points to
    // the new one.
    const path = `${folder}/${Date.now()}.jpg`
    await store([[path, photo]])
    const table = target === 'me' ? 'profiles' : 'conversations'
    const id = conversationOf(target) ?? me.id
    // An update that may touch no row is no error to the database. `maybeSingle` then gives null,
    // which is told apart as not allowed.
    const row = await answerOf(
      db.from(table).update({ avatar_path: path }).eq('id', id).select('id').maybeSingle(),
    )
    if (!row) throw new Error('avatar_not_allowed')
    // Not waited for: the row already names the new picture, so a leftover file does no harm to
    // the answer.
    void removeFormer(folder, path).catch(() => {})
    return urlOf(path)
  }

  async function removeFormer(folder: string, kept: string) {
    // Lists one level only, so gallery files in the folder `g` below it are not among those
    // removed.
    const { data } = await db.storage.from(bucket).list(folder)
    // Folders have no id.
    const files = (data ?? []).filter(({ id }) => id).map(({ name }) => `${folder}/${name}`)
    const former = files.filter(path => path !== kept)
    if (former.length) await removeStored(db, former, bucket)
  }

  async function addAvatar(target: string, photo: PhotoToSend, video?: AvatarVideo | null): Promise<string> {
    const picture = await photoFile(photo)
    const path = newPath(`${folderOf(target)}/g/`, 'jpg')
    const film = video && (await videoFile(video))
    // The film lies beside its picture under the same name: a.jpg goes with a.mov or a.mp4.
    const videoPath = film && path.replace(/jpg$/, film.type === 'video/quicktime' ? 'mov' : 'mp4')
    const placed = await store(
      film && videoPath
        ? [
            [path, picture],
            [videoPath, film],
          ]
        : [[path, picture]],
    )
    try {
      await withFiles({
        use: () =>
          db.rpc('avatar_add', {
            p_conversation: conversationOf(target),
            p_path: path,
            p_video_path: videoPath ?? null,
            p_duration_ms: video ? Math.round(video.durationMs) : null,
          }),
        // Tells whether the picture was entered although the call seemed to fail, by looking for
        // its path in the gallery. No match gives null, not false. A backend without the list
        // function counts as no match, so that the missing function isn't reported a second time
        // from here.
        async find() {
          const answer = await rowsOf(target)
          const { error, status } = answer
          if (error) return { data: null, error: missingFunction(error) ? null : error, status }
          return { data: answer.data.some((row: Row) => row.path === path) || null, error, status }
        },
        remove: () => removeStored(db, placed, bucket),
      })
    } catch (error) {
      // Only a picture without a film can go the old way, and it is uploaded anew there under
      // another name. With a film the refusal stands.
      if (missingFunction(error as Refusal) && !video) return addSingle(target, picture)
      throw rpcFailure(error as Refusal)
    }
    return urlOf(path)
  }

  const itemOf = (row: Row): AvatarItem => ({
    id: row.id,
    url: urlOf(row.path),
    videoUrl: avatarUrl(db, row.video_path) ?? null,
    durationMs: row.duration_ms ?? null,
    main: row.main === true,
    createdAt: row.created_at,
  })

  // Both functions answer with the path of the picture that is main afterwards, or null if there
  // is none.
  const change = async (name: string, avatarId: string): Promise<string | null> => {
    const { data, error } = await db.rpc(name, { p_id: avatarId })
    if (error) throw rpcFailure(error)
    return data
  }

  return {
    setAvatar: addAvatar,
    addAvatar,
    async listAvatars(of) {
      const asked = 'person' in of ? { p_user: of.person } : { p_conversation: of.conversation }
      // A backend without galleries has an empty one; other errors are passed on.
      const rows: Row[] = await answerOf(db.rpc('avatar_list', asked)).catch(where(missingFunction, []))
      return rows.map(itemOf)
    },
    // The id alone says which picture is meant, so the target isn't sent.
    setMainAvatar: async (_target, avatarId) => urlOf(await change('avatar_set_main', avatarId)),
    removeAvatar: async (_target, avatarId) => avatarUrl(db, await change('avatar_remove', avatarId)) ?? null,
  }
}
