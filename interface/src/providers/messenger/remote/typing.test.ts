import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Typist } from '@/lib/messenger/areas/typing'
import { until } from '../../../../../server/testing'
import { type RemotePerson, type RemoteServer, startRemote } from './core/testing'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let chat: string
beforeAll(async () => {
  server = await startRemote()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await ann.api.openDm(bob.id)
})
afterAll(() => server.close())

async function follow({ api, db }: RemotePerson, topic?: string | null) {
  const told: Typist[][] = []
  const stop = api.watchTyping(chat, typists => told.push(typists), topic)
  await until(() => db.getChannels().every(({ state }) => state === 'joined'))
  return { told, last: () => told.at(-1), stop }
}

it('goes on in one view of a chat when another one closes, and again when all were closed', async () => {
  const [mine, list, view] = [await follow(ann), await follow(bob), await follow(bob)]
  ann.api.setTyping(chat, true, 'voice')
  await until(() => Boolean(list.last()?.length && view.last()?.length))
  expect(view.last()).toEqual([{ name: 'Ann', kind: 'voice' }])
  list.stop()
  ann.api.setTyping(chat, false)
  await until(() => view.last()?.length === 0)
  expect([list.last()?.length, mine.told]).toEqual([1, []])

  view.stop()
  expect(bob.db.getChannels()).toEqual([])
  const again = await follow(bob)
  ann.api.setTyping(chat, true)
  await until(() => again.last()?.length === 1)
  again.stop()
  mine.stop()
})

it('shows in a topic only who types there', async () => {
  const topic = crypto.randomUUID()
  const mine = await follow(ann)
  const [food, all] = [await follow(bob, topic), await follow(bob)]
  ann.api.setTyping(chat, true, 'text', topic)
  await until(() => food.last()?.length === 1)
  ann.api.setTyping(chat, true, 'text', null)
  await until(() => food.last()?.length === 0)
  expect(all.last()).toHaveLength(1)
  for (const { stop } of [mine, food, all]) stop()
})
