/*
 * Follows polls from making to closing, between two people who watch the same chat, and checks how
 * raw poll states are read. What others hear of a vote must hold the counts but not the voter's
 * own choice. The watchers are awaited before a vote, since an earlier one could pass unheard.
 */
import { expect, it } from 'vitest'
import type { PollUpdate } from '@/lib/messenger/areas/polls'
import { until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'
import { pollOf } from './polls'

const here = twoPeople()

const draft = {
  question: 'Which way?',
  options: ['Lake', 'Ridge'],
  anonymous: false,
  multiple: false,
  correct: null,
}

it('lets the other see each vote', async () => {
  const { ann, bob, chat } = here
  const message = await ann.api.createPoll(chat, draft)
  expect(message).toMatchObject({ body: '📊 Which way?', mine: true, status: 'sent' })
  expect(message.poll).toMatchObject({ options: draft.options, counts: [0, 0], voters: 0, mine: null })

  const heard: PollUpdate[] = []
  const stop = ann.api.watchPolls(chat, update => heard.push(update))
  await listening(ann)
  expect(await bob.api.votePoll(message.id, [1])).toMatchObject({ counts: [0, 1], voters: 1, mine: [1] })
  await until(() => heard.length === 1)
  // Exactly these fields: the shared update doesn't say whose vote it was. As this poll isn't
  // anonymous, the names come from `pollVoters`.
  expect(heard).toEqual([{ id: message.id, counts: [0, 1], voters: 1, closed: false }])
  expect(await ann.api.pollVoters(message.id)).toMatchObject([
    { userId: bob.id, name: 'Bob Ray', choices: [1] },
  ])
  expect(await bob.api.retractPollVote(message.id)).toMatchObject({ voters: 0, mine: null })
  expect(await ann.api.closePoll(message.id)).toMatchObject({ closed: true })
  await expect(bob.api.votePoll(message.id, [0])).rejects.toMatchObject({ code: 'VE061' })
  stop()
})

it('marks my vote on my other devices, and tells nobody else of it', async () => {
  const { ann, bob, chat } = here
  // `correct: 1` makes the second option the right one; Bob picks option 0, so his own choice and
  // the right one differ in what he hears.
  const { id } = await ann.api.createPoll(chat, { ...draft, correct: 1 })
  const heard = { ann: [] as PollUpdate[], bob: [] as PollUpdate[] }
  const stops = [
    ann.api.watchPolls(chat, update => heard.ann.push(update)),
    bob.api.watchPolls(chat, update => heard.bob.push(update)),
  ]
  await listening(ann, bob)
  const { counts, voters } = await bob.api.votePoll(id, [0])
  const update = { id, counts, voters, closed: false }
  // Bob hears twice, first what everybody hears and then his own vote with the right answer. Ann
  // hears just the first.
  await until(() => heard.bob.length === 2 && heard.ann.length === 1)
  expect(heard).toEqual({ ann: [update], bob: [update, { ...update, mine: [0], correct: 1 }] })
  for (const stop of stops) stop()
})

it('asks an older backend for no states until a poll is made', async () => {
  const { server, ann, chat } = here
  const { id } = await ann.api.createPoll(chat, draft)
  server.hide('poll_states()')
  expect(await ann.api.pollStates([id])).toEqual(new Map())
  server.heal()
  // Still empty although the function is back: its absence is remembered, and the id isn't asked
  // for again. Making a poll shows that the backend has them, so the next call asks.
  expect(await ann.api.pollStates([id])).toEqual(new Map())
  await ann.api.createPoll(chat, draft)
  expect((await ann.api.pollStates([id])).get(id)).toMatchObject({ question: 'Which way?' })
})

it('takes over only translations that are whole', () => {
  // Counts may come as text or be missing: '3', null and 2 are read as 3, 0 and 2.
  const state = { id: 'p', question: 'Q', options: ['A', 'B'], counts: ['3', null, 2], mine: [] }
  const whole = { question: 'F', options: ['Ja', 'Nein'] }
  // The French one has one option where the poll has two, so it is dropped and the German one
  // stays.
  const poll = pollOf({ ...state, translations: { de: whole, fr: { ...whole, options: ['Oui'] } } })
  expect(poll).toMatchObject({ counts: [3, 0, 2], mine: [], translations: { de: whole } })
  expect(Object.keys(poll!.translations!)).toEqual(['de'])
  // With no whole translation left the field is undefined, not an empty object.
  expect(pollOf({ ...state, translations: { fr: 1 } })!.translations).toBeUndefined()
  // Nothing at all, an id that isn't text, and a state without its options all give null instead
  // of half a poll.
  expect([pollOf(null), pollOf({ ...state, id: 1 }), pollOf({ id: 'p' })]).toEqual([null, null, null])
})
