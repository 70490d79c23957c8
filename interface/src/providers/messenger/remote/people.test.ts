/*
 * Checks how people are found, named, blocked and reported, between two people on one test server.
 * The tests share both of them, so notes, names and blocks are taken back at the end of the test
 * that sets them.
 */
import { expect, it } from 'vitest'
import { twoPeople } from './core/testing'

const here = twoPeople()

it('finds and shows people', async () => {
  const { ann, bob } = here
  const [found] = await ann.api.searchPeople('@bob')
  expect(found).toMatchObject({ id: bob.id, velmoId: 'bobby', displayName: 'Bob Ray', isBot: false })
  expect(await ann.api.getPerson(bob.id)).toMatchObject({ ...found, links: [], badge: null })
  expect(await ann.api.getPerson(crypto.randomUUID())).toBeNull()
  // A text that can't be an id counts as nobody, just like an unknown id, and doesn't reject.
  expect(await ann.api.getPerson('an-old-address')).toBeNull()
  expect(await ann.api.supportContact()).toBeNull()
})

it('keeps notes and names that only their writer has', async () => {
  const { ann, bob } = here
  // The space goes first and the cut comes after, which leaves 80 letters; the other way round it
  // would be 79.
  await ann.api.setPersonNote(bob.id, ` ${'x'.repeat(100)}`)
  await ann.api.setContactName(bob.id, '  Bob   next door ')
  expect(await ann.api.personNotes()).toEqual({ [bob.id]: 'x'.repeat(80) })
  expect(await ann.api.contactNames()).toEqual({ [bob.id]: 'Bob next door' })
  expect([await bob.api.personNotes(), await bob.api.contactNames()]).toEqual([{}, {}])
  await Promise.all([ann.api.setPersonNote(bob.id, ' '), ann.api.setContactName(bob.id, '')])
  expect([await ann.api.personNotes(), await ann.api.contactNames()]).toEqual([{}, {}])
})

it('takes a lost answer for no answer', async () => {
  const { server, ann, bob } = here
  // A failed request must not look like "no such person" or "no notes", so all three have to
  // reject.
  server.fail({ on: 'GET /sb/rest', answer: { status: 500, json: { message: 'Away' } } })
  for (const ask of [() => ann.api.getPerson(bob.id), ann.api.contactNames, ann.api.personNotes])
    await expect(ask()).rejects.toMatchObject({ status: 500 })
})

it('blocks twice as once, and takes it back', async () => {
  const { ann, bob } = here
  await ann.api.blockPerson(bob.id)
  await ann.api.blockPerson(bob.id)
  expect((await ann.api.listBlocked()).map(({ id }) => id)).toEqual([bob.id])
  await ann.api.unblockPerson(bob.id)
  expect(await ann.api.listBlocked()).toEqual([])
})

it('reports also to a backend that takes reports as rows; what it refuses is said', async () => {
  const { server, ann, bob, chat } = here
  const reports = () => server.own(query => query('select reason, details from reports order by created_at'))
  await ann.api.reportPerson(bob.id, chat, 'spam', 'Again')
  // Without the function the report is written as a row. That row has no field for the chat, so
  // empty details are filled with the chat's id.
  const heal = server.hide('report_content()')
  await ann.api.reportPerson(bob.id, chat, 'fraud', '')
  heal()
  expect(await reports()).toEqual([
    { reason: 'spam', details: 'Again' },
    { reason: 'fraud', details: `conversation:${chat}` },
  ])
  // The error that comes out is the one the function gave.
  await expect(ann.api.reportPerson(ann.id, chat, 'spam', '')).rejects.toThrow('self_report')
})

it('shows me as here', async () => {
  const { server, ann, bob } = here
  // Moves the server's time on by ten minutes, so a new sign of presence differs from the old one.
  // `touchPresence` gives nothing to wait for, hence the poll.
  await server.advance(600_000)
  const seen = async () => (await ann.api.getPerson(bob.id))!.lastSeenAt!
  const before = await seen()
  bob.api.touchPresence()
  await expect.poll(seen).not.toBe(before)
})
