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
  onResync.mockClear()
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

it('shows everybody whose words they are, also where they are forwarded and found', async () => {
  const { ann, bob, chat, server } = here
  const { id: group } = await ann.api.createGroup('Lake', [])
  const cat = await server.join('cat_low', 'Cat Low')
  await cat.api.joinByInvite((await ann.api.primaryInvite(group)).token)
  await ann.api.importMessages(chat, 'telegram', [row('Owls of Bob')])
  const hers = row('Owls of Ann', { mine: true, author: 'Ann L.' })
  await ann.api.importMessages(group, 'telegram', [row('Owls of Vera', { author: 'Vera Old' }), hers])

  const find = async ({ api }: typeof ann, where: string, body: string) =>
    (await api.listMessages(where)).find(each => each.body === body)!
  const names = await Promise.all(
    ['Owls of Vera', 'Owls of Ann'].map(async body => (await find(cat, group, body)).senderName),
  )
  expect(names).toEqual(['Vera Old', 'Ann Lee'])
  expect(await find(bob, chat, 'Owls of Bob')).toMatchObject({ mine: true, senderName: 'Bob Ray' })

  // As an open chat does.
  await ann.api.getPeople([bob.id])
  const saved = await ann.api.savedChat()
  for (const [where, body, forwardedName] of [
    [chat, 'Owls of Bob', 'Bob Ray'],
    [group, 'Owls of Vera', 'Vera Old'],
  ] as const) {
    // An import proves nothing, so it leads to no account.
    const author = { forwardedName, forwardedFrom: null }
    expect(await ann.api.forwardMessage(await find(ann, where, body), saved)).toMatchObject(author)
    const copy = await find(ann, saved, body)
    expect(copy).toMatchObject(author)
    expect(await ann.api.forwardMessage(copy, saved)).toMatchObject(author)
  }
  const hits = (await ann.api.searchMessages('owls')).filter(({ conversationId }) => conversationId !== saved)
  expect(hits.map(({ body, mine, authorName }) => [body, mine, authorName]).toSorted()).toEqual([
    ['Owls of Ann', true, undefined],
    ['Owls of Bob', false, 'Bob'],
    ['Owls of Vera', false, 'Vera'],
  ])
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
