/*
 * Reads translations of messages from their table and watches for new ones in one language. Ids
 * are first rid of drafts and repeats, then read in pages. A backend without the table counts as
 * one with nothing to wait for.
 */
import { inChunks } from '@/lib/chunks'
import type { TranslationsApi } from '@/lib/messenger/areas/translations'
import { isDraft } from '@/lib/messenger/ids'
import { answerOf, where } from './core/answer'
import { openLive, type Row } from './core/live'
import { missingTable } from './core/refusals'
import type { Remote } from './core/remote'

/**
 * The ids stand in the address of the request, so their number has to stay small.
 */
const AT_ONCE = 40

const storedOf = (messageIds: string[]) => [...new Set(messageIds.filter(id => !isDraft(id)))]

/**
 * Keeps one text for each message, the last row winning, so rows must be of a single language.
 */
const textsOf = (rows: readonly Row[]) => Object.fromEntries(rows.map(row => [row.message_id, row.body]))

export function translations({ db }: Remote) {
  // Pages are asked for at the same time, and one that fails makes the whole read fail. Without a
  // language, rows of all languages come back.
  async function read(ids: string[], language?: string): Promise<Row[]> {
    const pages = inChunks(ids, AT_ONCE).map(some => {
      const rows = db.from('message_translations').select('message_id, language, body').in('message_id', some)
      return answerOf(language ? rows.eq('language', language) : rows)
    })
    return (await Promise.all(pages)).flat()
  }

  return {
    messageTranslations: (messageIds, language) =>
      read(storedOf(messageIds), language).then(textsOf, where(missingTable, {})),
    async translationProgress(messageIds, language) {
      const ids = storedOf(messageIds)
      // Null stands for a missing table, which an empty array couldn't: that one means nothing is
      // translated yet.
      const rows = await read(ids).catch(where(missingTable, null))
      if (!rows) return { found: {}, done: ids }
      return {
        found: textsOf(rows.filter(row => row.language === language)),
        done: [...new Set(rows.map(row => row.message_id as string))],
      }
    },
    watchTranslations(language, listener, onMissed) {
      const hear = ({ message_id, body }: Row) => {
        if (message_id && typeof body === 'string') listener(message_id, body)
      }
      const wish = {
        event: 'INSERT',
        table: 'message_translations',
        filter: `language=eq.${language}`,
        hear,
      } as const
      return openLive(db, `translations:${language}`, [wish], { missed: onMissed })
    },
  } satisfies TranslationsApi
}
