/*
 * Holds down how links are cut out of a description, and which link a conversation has or may be
 * given out. The link cases are tables, with the name of each row completing the test's title.
 */
import { expect, it } from 'vitest'
import { conversationLink, linkToGive } from '@/lib/links/invite'
import { splitDescription } from './description'

it('takes the links out of a description and closes the gaps', () => {
  // The comma stays with its link, as only white space ends one. The two spaces left inside the
  // line stay too; only those before a line break or at the ends go.
  const description = 'Maps at HTTPS://maps.example/a, and more \t\n\nhttp://b.example\n\n\nCall us '
  expect(splitDescription(description)).toEqual({
    text: 'Maps at  and more\nCall us',
    links: ['HTTPS://maps.example/a,', 'http://b.example'],
  })
})

// The token is passed in each row, yet only the private channel uses it.
it.each([
  [
    'a private channel',
    { kind: 'channel', isPublic: false, handle: 'news' },
    'https://velmo.example/j/token',
  ],
  ['one whose type nobody tells', { kind: 'channel', handle: 'news' }, 'https://velmo.example/c/news'],
  ['a group with an address', { kind: 'group', isPublic: false, handle: 'us' }, 'https://velmo.example/c/us'],
  ['a group without', { kind: 'group', isPublic: true }, ''],
] as const)('%s is found by the right link', (_, conversation, link) =>
  expect(conversationLink(conversation, 'token')).toBe(link),
)

it.each([
  ['a private group, to those who may invite', { isPublic: false }, { needsApproval: false }, '/j/token'],
  ['a private group, to others', { isPublic: false }, null, ''],
  ['a public group', { isPublic: true }, { needsApproval: false }, '/c/us'],
  ['a public group whose members let others in', { isPublic: true }, { needsApproval: true }, '/j/token'],
  ['such a group, to others', { isPublic: true }, null, '/c/us'],
])('%s gives a link that opens it', (_, type, standing, path) => {
  const link = linkToGive(
    { kind: 'group', handle: 'us', ...type },
    standing && { ...standing, token: 'token' },
  )
  // An empty path expects '' itself, not the bare address of the site.
  expect(link).toBe(path && `https://velmo.example${path}`)
})
