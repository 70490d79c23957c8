/*
 * Checks how translations are read, counted as done and heard, against a test server. The server
 * itself writes them, and Ann's client reads and watches. The second test hides the table and
 * doesn't bring it back, so it has to stay last.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { good, until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'

const here = twoPeople()
beforeAll(() => here.server.limit('messages', 1000))

async function translate(id: string, language: string, body: string) {
  await here.server.own(query =>
    query('insert into message_translations values ($1, $2, $3)', [id, language, body]),
  )
  await here.server.advance(0)
}

it('reads many at once, and hears of new ones', async () => {
  const { ann, chat } = here
  // 85 ids fill two pages of 40 and one of 5, hence the three requests below. The English text
  // belongs to the last id, so it is found only if the third page is read too.
  const rows = Array.from({ length: 85 }, (_, n) => ({ conversation_id: chat, body: `Текст ${n}` }))
  const ids: string[] = (await good(ann.db.from('messages').insert(rows).select('id'))).map(({ id }) => id)
  await translate(ids[84]!, 'en', 'Text 84')
  await translate(ids[0]!, 'kk', 'Мәтін 0')
  const sent = vi.spyOn(globalThis, 'fetch')
  expect(await ann.api.messageTranslations([...ids, ids[0]!, 'draft-1'], 'en')).toEqual({
    [ids[84]!]: 'Text 84',
  })
  expect(sent).toHaveBeenCalledTimes(3)
  // The first message has just a Kazakh text: it counts as done but isn't found for English.
  const { found, done } = await ann.api.translationProgress(ids, 'en')
  expect([Object.keys(found), done.sort()]).toEqual([[ids[84]], [ids[0], ids[84]].sort()])

  const heard = vi.fn()
  const stop = ann.api.watchTranslations('en', heard)
  await listening(ann)
  // Written before the English one, so it would be the first call if the language weren't
  // filtered.
  await translate(ids[1]!, 'kk', 'Мәтін 1')
  await translate(ids[1]!, 'en', 'Text 1')
  await until(() => heard.mock.calls.length > 0)
  expect(heard.mock.calls).toEqual([[ids[1], 'Text 1']])
  stop()

  // A text that was edited and a message that was deleted both lose their translations.
  await ann.db.rpc('edit_message', { p_message: ids[1], p_body: 'Слово' })
  await ann.db.rpc('delete_message', { p_message: ids[84] })
  expect(await ann.api.messageTranslations(ids, 'en')).toEqual({})
})

it('lets nobody wait for translations that the backend doesn’t have', async () => {
  const { server, ann } = here
  server.hide('message_translations')
  const id = crypto.randomUUID()
  expect(await ann.api.messageTranslations([id], 'en')).toEqual({})
  // Without the table the stored id counts as done, so that waiting ends; the draft is left out.
  expect(await ann.api.translationProgress([id, 'draft-1'], 'en')).toEqual({ found: {}, done: [id] })
})
