/*
 * Checks that a sign which reverses the direction of text gets into no name that the lists show,
 * and that a name of one's own for somebody replaces theirs there. Three people fill a group, its
 * topics, links and requests with names that carry the sign. Then all lists are read twice as Ann:
 * before and after she gives Bob a name of her own.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { cleanNamesInJson } from '@/lib/text/safety'
import { good } from '../../../../../server/testing'
import { startRemote } from './core/testing'

/** Turns all that follows around. */
const TURN = '\u202E'

/** The fields that hold the sign, by their place in the answer. */
const turned = (answer: unknown, place = ''): string[] => {
  if (typeof answer === 'string') return answer.includes(TURN) ? [place] : []
  if (typeof answer !== 'object' || !answer) return []
  // List indexes are left out of the place, so the preview of any chat is reported as
  // '.chats.preview' and repeated finds fall together in a set.
  return Object.entries(answer).flatMap(([key, value]) =>
    turned(value, Number.isNaN(Number(key)) ? `${place}.${key}` : place),
  )
}

afterAll(() => vi.unstubAllGlobals())

it('no name turns the lists around, and each stands there as one calls that person', async () => {
  const server = await startRemote()
  // As the app's own requests do.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    const answer = await fetch(...asked)
    // The original `text` is bound before it is replaced below; otherwise the new one would call
    // itself without end.
    const read = answer.text.bind(answer)
    const text = async () => cleanNamesInJson(await read())
    return Object.assign(answer, { text, json: async () => JSON.parse(await text()) })
  })
  const [ann, bob, cat] = await Promise.all([
    server.join('annie', `Ann${TURN}`),
    server.join('bobby', `Bob${TURN} Ray`),
    server.join('catty', `Cat${TURN}`),
  ])
  const dm = await bob.api.openDm(ann.id)
  const group = (await bob.api.createGroup(`Lake${TURN}`, [])).id
  await ann.api.joinByInvite((await bob.api.primaryInvite(group)).token)
  await bob.api.setMemberRole(group, ann.id, 'admin')
  // Ann reads the links and the join requests below, so she needs these rights and not just a
  // membership.
  await bob.api.setMemberRights(group, ann.id, ['invite', 'members'])
  const settings = { title: `Friends${TURN}`, needsApproval: true, expiresAt: null, usageLimit: null }
  // The link asks for approval, so Cat stays a request and the list of requests has an entry.
  await cat.api.joinByInvite(await bob.api.createInvite(group, settings))
  const topic = await bob.api.createTopic(group, `Food${TURN}`)
  await bob.api.sendMessage(group, `Bread${TURN}`, null, topic)
  const told = await cat.api.sendMessage(await cat.api.openDm(bob.id), `Bread${TURN}`)
  await bob.api.forwardMessage(told, dm)
  await bob.api.forwardMessage(told, group)
  await ann.api.createBot(`Robot${TURN}`, 'robot_bot')

  const lists = async () => ({
    chats: await ann.api.listConversations(),
    hits: await ann.api.searchMessages('bread'),
    topics: await ann.api.listTopics(group),
    messages: await ann.api.listMessages(group),
    members: await ann.api.listMembers(group),
    links: await ann.api.listInvites(group),
    requests: await ann.api.listJoinRequests(group),
    people: await ann.api.searchPeople(''),
    bots: await ann.api.myBots(),
    calls: await ann.api.listCalls(),
  })
  const before = await lists()
  // An empty list would pass the next check without showing anything. Calls are left out because
  // nobody makes one here.
  for (const [name, list] of Object.entries(before)) if (name !== 'calls') expect(list, name).not.toEqual([])
  // What people wrote themselves keeps the sign; a name field in this list would be a failure.
  expect([...new Set(turned(before))].sort()).toEqual([
    '.chats.preview',
    '.hits.body',
    '.messages.body',
    '.topics.lastBody',
  ])

  await good(ann.db.from('contact_names').insert({ person_id: bob.id, name: 'Robert R' }))
  const { chats, hits, topics, links } = await lists()
  // Previews and search hits call Bob by the first word, 'Robert', while topics and links give the
  // whole 'Robert R'.
  expect(chats.find(({ id }) => id === group)).toMatchObject({ previewAuthor: 'Robert' })
  expect(topics.map(({ lastSender }) => lastSender)).toEqual(['Robert R', 'Robert R'])
  expect(hits.filter(({ conversationId }) => conversationId === group)[0]).toMatchObject({
    authorName: 'Robert',
  })
  expect(links.map(({ creatorName }) => creatorName)).toContain('Robert R')
  await server.close()
})
