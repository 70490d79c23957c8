/*
 * Checks a group's topics through the local API: their order and counts, renaming, reopening and
 * deleting, and the errors for bad requests. Each test creates its own group first.
 */
import { expect, it } from 'vitest'
import { createLocalApi } from './api'

const profile = { id: 'demo-user', displayName: 'Me' } as Parameters<typeof createLocalApi>[0]

it('keeps a group’s topics, the one written in last first', async () => {
  const api = createLocalApi(profile)
  const { id } = await api.createGroup('Hikers', [])
  await api.sendMessage(id, 'Before')
  const boats = await api.createTopic(id, ' Boats ')
  const rules = await api.createTopic(id, 'Rules', true)
  await api.sendMessage(id, 'Who rows?', null, boats)
  const list = async () =>
    (await api.listTopics(id)).map(({ title, closed, lastBody, messagesCount }) =>
      [title, closed, lastBody, messagesCount].join(),
    )
  // Boats has the newest message. Rules has none, so its creation time counts, and that is later
  // than "Before" in the general topic, whose null title joins as nothing.
  expect(await list()).toEqual(['Boats,false,Who rows?,1', 'Rules,true,,0', ',false,Before,1'])
  expect((await api.getConversation(id))?.topicsOn).toBe(true)

  await api.renameTopic(rules, ' Customs ')
  await api.setTopicClosed(rules, false)
  await api.deleteTopic(boats)
  // The message of the deleted topic now counts in the general one, which goes from 1 to 2 and
  // moves to the front.
  expect(await list()).toEqual([',false,Who rows?,2', 'Customs,false,,0'])
  api.dispose()
})

it('refuses what a group can’t have', async () => {
  const api = createLocalApi(profile)
  const { id } = await api.createGroup('Hikers', [])
  // Turns success into null and a refusal into its message, so one list can compare them all.
  const refused = (work: Promise<unknown>) =>
    work.then(
      () => null,
      ({ message }) => message,
    )
  expect([
    await refused(api.createTopic(id, 'x'.repeat(60))),
    await refused(api.createTopic(id, 'x'.repeat(61))),
    await refused(api.createTopic(id, '  ')),
    await refused(api.createTopic(await api.savedChat(), 'Boats')),
    await refused(api.deleteTopic('gone')),
  ]).toEqual([null, 'bad_title', 'bad_title', 'topics_group_only', 'Тема не найдена'])
  api.dispose()
})
