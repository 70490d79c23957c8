/*
 * Runs the calls for topics and pinned messages against a test server and checks what the watchers
 * hear. Both tests share the server and its two people, but each makes a group of its own, so that
 * their changes don't mix. Watchers are started first and given time to connect; what they heard
 * until then is forgotten before the counting begins.
 */
import { expect, it, vi } from 'vitest'
import { good, until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'

const here = twoPeople()

it('makes, changes and ends topics, and hears of it', async () => {
  const { server, ann } = here
  const group = (await ann.api.createGroup('Trip', [])).id
  const changed = vi.fn()
  const stop = ann.api.watchTopics(group, changed)
  await listening(ann)
  changed.mockClear()
  const food = await ann.api.createTopic(group, 'Food')
  await ann.api.createTopic(group, 'Rules', true)
  await ann.api.renameTopic(food, 'Meals')
  const listed = async () => (await ann.api.listTopics(group)).map(({ title, closed }) => [title, closed])
  // Two topics were made but three are listed: the group has an entry without a title as well. It
  // sorts first, because null becomes an empty text when arrays are compared.
  expect((await listed()).sort()).toEqual([
    [null, false],
    ['Meals', false],
    ['Rules', true],
  ])
  await ann.api.deleteTopic(food)
  expect(await listed()).toHaveLength(2)
  // Two creations, one renaming and one deletion make four calls.
  await until(() => changed.mock.calls.length === 4)
  stop()
  // Without the function the client has to say 'not_ready'. It is put back at once, since the next
  // test uses the same server.
  const heal = server.hide('list_topics()')
  await expect(ann.api.listTopics(group)).rejects.toThrow('not_ready')
  heal()
})

it('shows what is pinned in the chat and in a topic, also after the line was down', async () => {
  const { server, ann } = here
  const group = (await ann.api.createGroup('Trip', [])).id
  const topic = await ann.api.createTopic(group, 'Packing')
  // Writes straight into the table, with the topic given, and returns the new id.
  const write = async (body: string, topic_id: string | null) => {
    const row = { conversation_id: group, body, topic_id }
    return (await good(ann.db.from('messages').insert(row).select('id').single())).id as string
  }
  const [plan, list] = [await write('Plan', null), await write('List', topic)]
  // Or what was done until now is heard as well.
  await server.advance(0)
  const told: unknown[] = []
  const stops = [
    ann.api.watchPinned(group, id => told.push(['chat', id])),
    ann.api.watchPinned(group, id => told.push(['topic', id]), topic),
  ]
  await listening(ann)
  // Empties the array in place, because both listeners keep pushing to this very one.
  told.length = 0
  await ann.api.pinMessage(list)
  await until(() => told.length === 1)
  // Turning topics off makes the chat's watcher hear null, and the pin after it makes it hear the
  // plan. The topic's watcher hears neither.
  await ann.api.setTopics(group, false)
  await ann.api.pinMessage(plan)
  await until(() => told.length === 3)
  expect(told).toEqual([
    ['topic', list],
    ['chat', null],
    ['chat', plan],
  ])
  expect(await ann.api.pinnedMessage(group)).toMatchObject({ id: plan, body: 'Plan', canUnpin: true })
  expect(await ann.api.pinnedMessage(group, topic)).toMatchObject({ id: list })

  server.cutSockets()
  await until(() => told.length === 5)
  // Nothing was unpinned while the line was down: null here means that the pin must be read again.
  // Which watcher hears first is open, hence the sort.
  expect(told.slice(3).sort()).toEqual([
    ['chat', null],
    ['topic', null],
  ])
  await ann.api.unpinMessage(group, topic)
  expect(await ann.api.pinnedMessage(group, topic)).toBeNull()
  for (const stop of stops) stop()
})
