/*
 * Checks against a test server that a link whose answer got lost is found again and not made
 * twice, first within a single call and then across a failed call and the next one.
 */
import { expect, it } from 'vitest'
import { twoPeople } from '@/providers/messenger/remote/core/testing'
import { createLinkOnce } from './create-link'

const here = twoPeople()

it('finds the link whose answer got lost, and never makes another', async () => {
  const { ann, server } = here
  const { id } = await ann.api.createGroup('Trip', [])
  const settings = { title: 'Friends', needsApproval: false, expiresAt: null, usageLimit: null }
  await ann.api.createInvite(id, settings)
  const create = createLinkOnce(ann.api, id, () => null)
  // Leaves out links without a title, so the counts cover only those made by this test.
  const named = async () => (await ann.api.listInvites(id)).filter(({ title }) => title)

  server.fail({ on: 'create_invite', loseAnswer: true })
  const found = await create(settings)
  expect((await named()).map(({ token }) => token)).toContain(found)
  // One made by hand and one whose answer got lost. Their settings are equal, so only the list
  // from before tells them apart.
  expect(await named()).toHaveLength(2)

  // Nor does the list come: the person reads that it failed, and changes the name before they try again.
  const known = await ann.api.listInvites(id)
  // With a list at hand, the first request is the creation itself and not a look at the list.
  const later = createLinkOnce(ann.api, id, () => known)
  server.fail({ on: 'list_invites', loseAnswer: true })
  await expect(later(settings)).rejects.toThrow()
  server.heal()
  // Renames the link that the failed call had made, hence three links and not four.
  await later({ ...settings, title: 'Family' })
  expect((await named()).map(({ title }) => title).sort()).toEqual(['Family', 'Friends', 'Friends'])
})
