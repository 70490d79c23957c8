/*
 * Stores chat folders as rows of one table and turns the rows into `ChatFolder` on the way out.
 * Saving with an id updates that row, and without one inserts a new row; both return what the
 * backend stored.
 */
import type { ChatFolder, FoldersApi } from '@/lib/messenger/areas/folders'
import { LONGEST } from '@/lib/messenger/lengths'
import { cutText } from '@/lib/text/cut'
import { answerOf, where } from './core/answer'
import type { Row } from './core/live'
import { missingTable } from './core/refusals'
import type { Remote } from './core/remote'

const COLUMNS = 'id, title, position, kinds, conversation_ids'
const MOST_CHATS = 300

const folderOf = ({ id, title, position, kinds, conversation_ids }: Row): ChatFolder => ({
  id,
  title,
  position,
  kinds: kinds ?? [],
  conversationIds: conversation_ids ?? [],
})

export const folders = ({ db }: Remote) =>
  ({
    // Null means that the backend has no such table, an empty list that there are no folders.
    // Equal positions are ordered by age.
    listChatFolders: () =>
      answerOf(db.from('chat_folders').select(COLUMNS).order('position').order('created_at')).then(
        rows => rows.map(folderOf),
        where(missingTable, null),
      ),
    async saveChatFolder({ id, title, position, kinds, conversationIds }) {
      // An undefined `position` is left out of the row: an update then keeps the stored one, and
      // an insert leaves it to the backend.
      const row = {
        title: cutText(title.trim(), 0, LONGEST.folder),
        kinds,
        conversation_ids: [...new Set(conversationIds)].slice(0, MOST_CHATS),
        ...(position !== undefined && { position }),
      }
      const table = db.from('chat_folders')
      const stored = id ? table.update(row).eq('id', id) : table.insert(row)
      const saved = await answerOf(stored.select(COLUMNS).single()).catch(error => {
        // Another device has deleted it.
        throw error.code === 'PGRST116' ? new Error('no_subject') : error
      })
      return folderOf(saved)
    },
    async deleteChatFolder(folderId) {
      await answerOf(db.from('chat_folders').delete().eq('id', folderId))
    },
  }) satisfies FoldersApi
