/*
 * Checks the pure rules of the draft: how a typed link joins the list, what counts as changed, how
 * an ID is normalized, and how a late profile merges with what was typed. The cases start from one
 * sample profile and need neither a server nor a rendered view.
 */
import { expect, it } from 'vitest'
import type { Profile } from '@/lib/messenger/records/person'
import { changesOf, createDraft, isChanged, wantedId, withLink } from './draft'

/**
 * Has no bio, which the draft holds as an empty string, and a capital in its ID, so that comparing
 * without regard to case is put to the test.
 */
const ann: Profile = {
  id: 'a',
  velmoId: 'Annie',
  displayName: 'Ann',
  avatarColor: '#1B6EF3',
  links: ['a.example'],
}
/**
 * As many as MOST_LINKS allows, so a sixth has no room.
 */
const five = ['a.example', 'b.example', 'c.example', 'd.example', 'e.example']
const typed = (link: string, links: readonly string[] = ['a.example']) => ({
  ...createDraft(ann).get(),
  link,
  links,
})

// toMatchObject compares just the fields named in a row. 'lake' fails for want of a dot, 'a.b'
// because its 3 characters are below the least of 4. With a full list the typed text stays in the
// field and isn't marked bad.
it.each<[string, string[], { link?: string; links?: string[]; badLink?: boolean }]>([
  ['HTTPS://Lake.example/My Page', [], { link: '', links: ['Lake.example/MyPage'] }],
  ['a.example', ['a.example'], { link: '', links: ['a.example'] }],
  ['  ', [], { link: '  ', links: [], badLink: false }],
  ['lake', [], { link: 'lake', links: [], badLink: true }],
  ['a.b', [], { badLink: true }],
  ['f.example', five, { link: 'f.example', links: five, badLink: false }],
])('puts the link "%s" to the others, %o', (link, links, result) => {
  expect(withLink(typed(link, links))).toMatchObject(result)
})

it.each<[boolean, Parameters<ReturnType<typeof createDraft>['edit']>[0]]>([
  [false, {}],
  [false, { velmoId: ' @ANNIE' }],
  [false, { link: ' ' }],
  [true, { velmoId: 'anna' }],
  [true, { name: 'Ann ' }],
  [true, { link: 'x' }],
  [true, { links: [] }],
])('is changed: %s, after %o', (changed, edit) => {
  const draft = createDraft(ann)
  draft.edit(edit)
  expect(isChanged(draft.get(), ann)).toBe(changed)
})

it('sends an ID without its sign and in small letters; who has no colour yet gets one', () => {
  expect(wantedId({ ...typed(''), velmoId: ' @Anna_Lake ' })).toBe('anna_lake')
  const pale = { ...ann, avatarColor: '' }
  expect(isChanged(createDraft(pale).get(), pale)).toBe(true)
})

it('takes in a profile that comes late, keeps what was typed, and sends that alone', () => {
  const { links: _, ...face } = ann
  const draft = createDraft(face)
  draft.edit({ name: 'Anna' })
  // The name differs here as well, but it was edited in the draft, so follow leaves 'Anna' and
  // takes in the bio and the links.
  const whole = { ...ann, displayName: 'Annie', bio: 'Rows' }
  draft.follow(whole)
  expect(draft.get()).toMatchObject({ name: 'Anna', bio: 'Rows', links: ['a.example'] })
  expect(changesOf(draft.get(), whole)).toEqual({ displayName: 'Anna' })
})
