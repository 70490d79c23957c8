import { expect, it } from 'vitest'
import { twoPeople } from '@/providers/messenger/remote/core/testing'
import { createOnce } from './create-once'

const here = twoPeople()

it('finds the group whose answer got lost, and never makes another', async () => {
  const { ann, bob, server } = here
  await bob.api.createGroup('Trip', [])
  const old = (await ann.api.createGroup('Trip', [])).id
  const known = await ann.api.listConversations()
  const once = createOnce(ann.api, () => known)
  let asked = 0
  const make = async () => {
    asked += 1
    return (await ann.api.createGroup('Trip', [])).id
  }
  const trips = async () => (await ann.api.listConversations()).filter(({ title }) => title === 'Trip').length
  const wish = { kind: 'group', title: 'Trip' } as const

  // The answers are lost for as long as the client tries by itself.
  server.fail({ on: 'create_group', loseAnswer: true })
  const found = await once(wish, make)
  expect([found === old, await trips()]).toEqual([false, 2])
  server.heal()

  // Nor does the list come: the person reads that it failed, and tries again.
  const later = createOnce(ann.api, () => known)
  const fresh = { kind: 'group', title: 'Tour' } as const
  const tour = async () => {
    asked += 1
    return (await ann.api.createGroup('Tour', [])).id
  }
  server.fail({ on: 'create_group', loseAnswer: true })
  server.fail({ on: 'list_conversations', loseAnswer: true })
  await expect(later(fresh, tour)).rejects.toThrow()
  server.heal()
  // That form may have been closed meanwhile.
  const second = await createOnce(ann.api, () => known)(fresh, tour)
  expect(await ann.api.getConversation(second)).toMatchObject({ title: 'Tour', myRole: 'owner' })
  expect((await ann.api.listConversations()).filter(({ title }) => title === 'Tour')).toHaveLength(1)
  expect(asked).toBe(2)

  // An older one isn't taken for it where the list was not there yet.
  const lost = () => Promise.reject(new TypeError('Failed to fetch'))
  await expect(createOnce(ann.api, () => null)(fresh, lost)).rejects.toThrow('Failed to fetch')
})
