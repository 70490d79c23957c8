import { expect, it, vi } from 'vitest'
import type { ImportRow } from '@/lib/chat-import/records'
import type { MessageView } from '@/lib/messenger/records/message'
import { until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'

const here = twoPeople()

const row = (key: string, more: Partial<ImportRow> = {}): ImportRow => ({
  key,
  at: '2019-05-01T10:00:00.000Z',
  author: 'Bobby',
  mine: false,
  body: key,
  ...more,
})

const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0])
const photo = { bytes: png, mime: 'image/png', width: 4, height: 3 }

const files = () =>
  here.server.own(query =>
    query<{ path: string }>("select path from app.stored_files where bucket = 'attachments'"),
  )

it('brings texts and photos, each to its own side, and tells an open chat once to begin anew', async () => {
  const { ann, bob, chat } = here
  const [onInsert, onResync] = [vi.fn(), vi.fn()]
  const stop = bob.api.watchMessages(chat, onInsert, undefined, undefined, undefined, onResync)
  await listening(bob)
  const mine = row('hers', { mine: true, author: 'Ann L.', replyKey: 'his' })
  expect(await ann.api.importMessages(chat, 'telegram', [row('his'), mine])).toEqual({
    inserted: 2,
    skipped: 0,
  })
  expect(await ann.api.importPhoto(chat, 'telegram', row('view', { body: '' }), photo)).toBe(true)
  expect(await ann.api.importPhoto(chat, 'telegram', row('view', { body: '' }), photo)).toBe(false)
  expect(await ann.api.importKnownKeys(chat, ['his', 'none', 'view'])).toEqual(['his', 'view'])
  expect(await files()).toHaveLength(1)

  const seen = (list: MessageView[]) =>
    list.map(({ body, mine, imported, attachment }) => [body, mine, imported?.author, attachment?.width])
  const expected = (isMine: boolean) => [
    ['his', isMine, 'Bobby', undefined],
    ['hers', !isMine, 'Ann L.', undefined],
    ['', isMine, 'Bobby', 4],
  ]
  expect(seen(await ann.api.listMessages(chat))).toEqual(expected(false))
  expect(seen(await bob.api.listMessages(chat))).toEqual(expected(true))
  await until(() => onResync.mock.calls.length > 0)
  expect([onInsert.mock.calls, onResync.mock.calls]).toEqual([[], [['imported']]])
  stop()
})

it('keeps the photo whose answer was lost, and removes a refused one', async () => {
  const { ann, chat, server } = here
  const before = (await files()).length
  server.fail({ on: 'rpc/import_photo', times: 1, loseAnswer: true })
  expect(await ann.api.importPhoto(chat, 'telegram', row('lost'), photo)).toBe(true)
  expect(await files()).toHaveLength(before + 1)
  await expect(
    ann.api.importPhoto(chat, 'telegram', row('bad', { at: 'soon' }), photo),
  ).rejects.toMatchObject({
    message: 'import_bad_row',
  })
  expect(await files()).toHaveLength(before + 1)
})

it('sends nothing in the name of whoever has come since', async () => {
  const { ann, bob, chat } = here
  const { data } = await bob.db.auth.getSession()
  vi.spyOn(ann.db.auth, 'getSession').mockResolvedValue({ data, error: null } as never)
  for (const ask of [
    () => ann.api.importMessages(chat, 'telegram', [row('next')]),
    () => ann.api.importKnownKeys(chat, ['next']),
    () => ann.api.importPhoto(chat, 'telegram', row('next'), photo),
  ])
    await expect(ask()).rejects.toThrow('account_left')
})
