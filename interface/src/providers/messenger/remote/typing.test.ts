/*
 * Checks who is shown as typing when several views of a chat are open, in whole chats and in
 * topics. Ann types and Bob watches, each with a client of their own.
 */
import { expect, it } from 'vitest'
import type { Typist } from '@/lib/messenger/areas/typing'
import { until } from '../../../../../server/testing'
import { listening, type RemotePerson, twoPeople } from './core/testing'

const here = twoPeople()

/**
 * Collects each list the view is told. Without a topic the view follows the whole chat; last() is
 * undefined until something was told.
 */
async function follow(person: RemotePerson, topic?: string | null) {
  const told: Typist[][] = []
  const stop = person.api.watchTyping(here.chat, typists => told.push(typists), topic)
  await listening(person)
  return { told, last: () => told.at(-1), stop }
}

it('goes on in one view of a chat when another one closes, and again when all were closed', async () => {
  const { ann, bob, chat } = here
  // Ann needs an open view as well, because typing is sent over the channel that a view opens.
  const [mine, list, view] = [await follow(ann), await follow(bob), await follow(bob)]
  ann.api.setTyping(chat, true, 'voice')
  await until(() => Boolean(list.last()?.length && view.last()?.length))
  expect(view.last()).toEqual([{ name: 'Ann', kind: 'voice' }])
  list.stop()
  ann.api.setTyping(chat, false)
  await until(() => view.last()?.length === 0)
  // The closed list still has its last typist, as it no longer heard her stop. Ann's own view was
  // told nothing about herself.
  expect([list.last()?.length, mine.told]).toEqual([1, []])

  view.stop()
  // The last view took the channel with it, so the next one has to open a new one.
  expect(bob.db.getChannels()).toEqual([])
  const again = await follow(bob)
  ann.api.setTyping(chat, true)
  await until(() => again.last()?.length === 1)
  again.stop()
  mine.stop()
})

it('shows in a topic only who types there', async () => {
  const { ann, bob, chat } = here
  const topic = crypto.randomUUID()
  const mine = await follow(ann)
  const [food, all] = [await follow(bob, topic), await follow(bob)]
  ann.api.setTyping(chat, true, 'text', topic)
  await until(() => food.last()?.length === 1)
  // Null is the chat outside its topics: she leaves the topic's view but stays in the one that
  // follows everything.
  ann.api.setTyping(chat, true, 'text', null)
  await until(() => food.last()?.length === 0)
  expect(all.last()).toHaveLength(1)
  for (const { stop } of [mine, food, all]) stop()
})
