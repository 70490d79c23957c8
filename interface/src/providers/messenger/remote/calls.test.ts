/*
 * Plays calls between two people, and once in a group, against a test server that can be told to
 * fail or to lose its answers. The tests share one server and its people and run in order: the
 * first and third leave Ann blocked by Bob, and the test after each begins by unblocking her. They
 * check who hears a call ring, what ends the ringing, and how a refusal differs from a failed
 * line.
 */
import { expect, it } from 'vitest'
import { good, until, word } from '../../../../../server/testing'
import { twoPeople } from './core/testing'

const here = twoPeople()

it('knows the call that rings for me, while it rings', async () => {
  const { server, ann, bob, chat } = here
  // Writes the row directly, past startCall, so that a test can put in values the api would never
  // send.
  const ring = (more = {}) =>
    ann.db
      .from('call_sessions')
      .insert({ conversation_id: chat, video: true, ...more })
      .select('id')
      .single()
  const { id } = await good(ring())
  // A precision of -4 allows a difference of up to 5 seconds, since the start is the server's time
  // and not this machine's.
  expect(await bob.api.activeCall()).toEqual({
    id,
    conversationId: chat,
    video: true,
    startedAt: expect.closeTo(Date.now(), -4),
  })
  // The one who started a call isn't rung by it.
  expect(await ann.api.activeCall()).toBeNull()
  // The call stays active but is now a minute old, past the 45 seconds that activeCall lets it
  // ring.
  await server.own(query => query("update call_sessions set created_at = created_at - interval '1 minute'"))
  expect(await bob.api.activeCall()).toBeNull()

  // 42501 is Postgres's code for insufficient privilege: nobody may start a call in another's name
  // or put in one already ended.
  expect((await ring({ started_by: bob.id })).error?.code).toBe('42501')
  expect((await ring({ status: 'ended' })).error?.code).toBe('42501')
  const news = await server.makeChannel('News', ann, [bob])
  expect(await word(ring({ conversation_id: news }))).toBe('cannot_post')
  await bob.api.blockPerson(ann.id)
  expect(await word(ring())).toBe('cannot_post')
})

it('a group’s call that I have taken or refused on one device rings on none that comes later', async () => {
  const { server, ann, bob } = here
  await bob.api.unblockPerson(ann.id)
  const eve = await server.join('evelyn')
  for (const { api } of [bob, eve]) await api.setGroupInvites('everyone')
  const { id: group } = await ann.api.createGroup('Crew', [bob.id, eve.id])
  const id = await ann.api.startCall(group, false)
  expect((await bob.api.activeCall())?.id).toBe(id)
  // Only the first answer is refused. answerCall returns without waiting for the second try, which
  // comes about 2 seconds later, hence the until below.
  server.fail({ on: 'answer_call', answer: { status: 503, json: {} }, times: 1 })
  await bob.api.answerCall(id!, 'phone')
  await until(async () => (await bob.api.activeCall()) === null)
  expect((await eve.api.activeCall())?.id).toBe(id)
  await ann.api.finishCall(id, 0, true)
})

it('starts, answers and ends a call, and tells a refusal from a line that failed', async () => {
  const { server, ann, bob, chat } = here
  await bob.api.unblockPerson(ann.id)
  const id = await ann.api.startCall(chat, true)
  expect(await bob.api.runningCall(chat)).toBe(id)
  await bob.api.answerCall(id!, 'desk')
  // finishCall, unlike answerCall, waits for its own repeats, so the call is over once it returns
  // and the next line needs no polling.
  server.fail({ on: 'finish_call', answer: { status: 503, json: {} }, times: 1 })
  await bob.api.finishCall(id, 5, false)
  expect(await bob.api.runningCall(chat)).not.toBe(id)
  const [last] = await bob.api.listCalls()
  expect(last).toMatchObject({
    id,
    title: 'Ann Lee',
    initials: 'AL',
    video: true,
    incoming: true,
    missed: false,
  })

  // Without times the failure lasts until heal, so the start rejects; the block further down is a
  // refusal and gives null.
  server.fail({ on: 'POST .*call_sessions', answer: { status: 503, json: {} } })
  await expect(ann.api.startCall(chat, true)).rejects.toBeTruthy()
  server.heal()
  await bob.api.blockPerson(ann.id)
  expect(await ann.api.startCall(chat, true)).toBeNull()
})

it('a call whose start is answered too late is the one that rings, and ends when nobody can say so', async () => {
  const { server, ann, bob, chat } = here
  await bob.api.unblockPerson(ann.id)
  // The server does the insert but its answer is lost. The repeat must come back with the same
  // call rather than a second one.
  server.fail({ on: 'POST .*call_sessions', times: 1, loseAnswer: true })
  const id = await ann.api.startCall(chat, false)
  expect(await bob.api.runningCall(chat)).toBe(id)
  await ann.api.finishCall(id, 0, true)

  // Now each answer to the insert is lost, so startCall rejects though the call rings. Its
  // finish_call goes by another path, gets through and ends the call in the background.
  server.fail({ on: 'POST .*call_sessions', loseAnswer: true })
  const lost = ann.api.startCall(chat, false)
  await until(async () => (await bob.api.runningCall(chat)) !== null)
  await expect(lost).rejects.toBeTruthy()
  await until(async () => (await bob.api.runningCall(chat)) === null)
  const calls = await good(ann.db.from('call_sessions').select('status').eq('conversation_id', chat))
  expect(calls.filter(({ status }) => status === 'active')).toEqual([])
})
