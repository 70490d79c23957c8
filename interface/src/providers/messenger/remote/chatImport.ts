import type { ImportRow } from '@/lib/chat-import/records'
import { hasDbCode } from '@/lib/errors/errors'
import type { ChatImportApi, ImportPhoto } from '@/lib/messenger/areas/chatImport'
import { answerOf } from './core/answer'
import { newPath, removeStored, storeFile } from './core/photo-queue'
import { missingFunction, type Refusal } from './core/refusals'
import type { Remote } from './core/remote'
import { withFiles } from './core/with-files'
import { askAs, holderOf, needMe } from './media/sent'

const EXTENSIONS: Record<string, string> = {
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/heic': 'heic',
}

const compact = ({ key, at, author, mine, body, replyKey }: ImportRow) => ({
  k: key,
  t: at,
  a: author,
  m: mine,
  b: body,
  ...(replyKey && { r: replyKey }),
})

function lacking(error: Refusal): never {
  throw missingFunction(error) || error.code === '42883' ? new Error('not_ready') : error
}

/** There is no more room, for today or for these photos. */
function isFull(error: unknown): boolean {
  const { statusCode, message = '' } = error as { statusCode?: unknown; message?: string }
  return (
    ['403', '413'].includes(String(statusCode)) ||
    /row-level security|policy|too large|exceeded/i.test(message)
  )
}

const keyIn = (entry: unknown) =>
  String((entry as { import_known_keys?: unknown } | null)?.import_known_keys ?? entry ?? '')

export function chatImport(remote: Remote): ChatImportApi {
  const { db } = remote
  const ask = (name: string, args: object) => answerOf(askAs(remote, name, args)).catch(lacking)

  async function store(path: string, { bytes, mime }: ImportPhoto) {
    await needMe(remote)
    try {
      await storeFile(db, path, new Blob([bytes], { type: mime }))
    } catch (error) {
      // It may have arrived, though its answer didn't.
      await removeStored(db, [path]).catch(() => {})
      throw isFull(error) && !hasDbCode(error, 'VE007') ? new Error('import_photo_quota') : error
    }
  }

  return {
    async importMessages(conversationId, source, rows) {
      const told = await ask('import_messages', {
        p_conversation: conversationId,
        p_source: source,
        p_rows: rows.map(compact),
      })
      return { inserted: Number(told?.inserted ?? 0), skipped: Number(told?.skipped ?? 0) }
    },
    async importKnownKeys(conversationId, keys) {
      if (!keys.length) return []
      const known = await ask('import_known_keys', { p_conversation: conversationId, p_keys: keys })
      return (known as unknown[]).map(keyIn).filter(Boolean)
    },
    async importPhoto(conversationId, source, row, photo) {
      const { bytes, mime, width = null, height = null } = photo
      const path = newPath(`${conversationId}/`, EXTENSIONS[mime] ?? 'jpg')
      await store(path, photo)
      const remove = () => removeStored(db, [path])
      const isNew = await withFiles<boolean | string>({
        use: () =>
          askAs(remote, 'import_photo', {
            p_conversation: conversationId,
            p_source: source,
            p_key: row.key,
            p_at: row.at,
            p_author: row.author,
            p_mine: row.mine,
            p_body: row.body,
            p_reply_key: row.replyKey ?? null,
            p_path: path,
            p_mime: mime,
            p_size: bytes.length,
            p_width: width,
            p_height: height,
          }),
        find: () => holderOf(remote, path),
        remove,
      }).catch(lacking)
      if (!isNew) await remove().catch(() => {})
      return Boolean(isNew)
    },
  }
}
