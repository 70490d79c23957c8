import { expect, it } from 'vitest'
import { conversationLink } from '@/lib/links/invite'
import { splitDescription } from './description'

it('takes the links out of a description and closes the gaps', () => {
  const description = 'Maps at HTTPS://maps.example/a, and more \t\n\nhttp://b.example\n\n\nCall us '
  expect(splitDescription(description)).toEqual({
    text: 'Maps at  and more\nCall us',
    links: ['HTTPS://maps.example/a,', 'http://b.example'],
  })
})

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
