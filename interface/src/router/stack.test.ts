/*
 * Pins down how the navigation functions turn one stack into the next, and how `arrange` turns a
 * run of stacks into cards. Stacks are built by pushing addresses in turn and compared as address
 * strings, so a failure reads like a path through the app. Keys and object identity are checked
 * only where a screen has to survive a move.
 */
import { expect, test } from 'vitest'
import { arrange, type Card } from './cards'
import type { Params } from './params'
import { addressOf, type Href, placeOf } from './routes'
import { dismissTo, isUsable, newScreen, push, replace, type Stack, setParams } from './stack'

/**
 * The first address becomes the bottom screen and the rest go through `push`, so its merging
 * applies here too: naming `/note/1` twice leaves one note.
 */
const open = (...hrefs: Href[]): Stack =>
  hrefs.slice(1).reduce<Stack>((stack, href) => push(stack, placeOf(href)), [newScreen(placeOf(hrefs[0]!))])

const addresses = (stack: Stack) => stack.map(addressOf)

test('a chat that is open comes up again as it was, with the new parameters', () => {
  const before = open('/(tabs)/chats', '/chat/1', '/chat/2')
  const after = push(before, placeOf({ pathname: '/chat/[id]', params: { id: '1', share: 'x' } }))
  expect(addresses(after)).toEqual(['/chats', '/chat/2', '/chat/1?share=x'])
  // The same key means the card was moved, not made anew; ScreenStack uses it as the React key, so
  // the screen keeps its state.
  expect(after[2]!.key).toBe(before[1]!.key)
  // A person who is not open yet is added on top: three screens become four.
  expect(addresses(push(after, placeOf('/person/1')))).toHaveLength(4)
})

test('a note that is open comes up again, or its older screen would write over it', () => {
  const stack = open('/(tabs)/space', '/note/1', '/chat/2', '/space-list', '/note/1')
  expect(addresses(stack)).toEqual(['/space', '/chat/2', '/space-list', '/note/1'])
})

// The shell sits at index 0, so opening a tab keeps the zero screens below it and drops
// `/person/1` above it. The parameters of all three tabs remain in `tabs`.
test('there is one tab shell, and its tabs keep what they were opened with', () => {
  let stack = open({ pathname: '/(tabs)/chats', params: { open: '7' } }, '/(tabs)/people', '/person/1')
  stack = push(stack, placeOf('/(tabs)/calls'))
  expect(addresses(stack)).toEqual(['/calls'])
  expect(stack[0]!.tabs).toEqual({ '(tabs)/chats': { open: '7' }, '(tabs)/people': {}, '(tabs)/calls': {} })
})

// Going down to `/sounds`, which is not open, acts as a replace: `/chat/2` goes and `/call/1`
// stays.
test('replacing, going down to a screen, opening what is in front', () => {
  const stack = open('/(tabs)/chats', '/call/1', '/chat/2')
  expect(addresses(replace(stack, placeOf('/person/3')))).toEqual(['/chats', '/call/1', '/person/3'])
  expect(addresses(replace(stack, placeOf('/(tabs)/chats')))).toEqual(['/chats'])
  const call = placeOf({ pathname: '/call/[id]', params: { id: '1', video: '1' } })
  expect(addresses(dismissTo(stack, call))).toEqual(['/chats', '/call/1?video=1'])
  expect(addresses(dismissTo(stack, placeOf('/sounds')))).toEqual(['/chats', '/call/1', '/sounds'])
  // `toBe` asks for the very same array, so a repeated click changes nothing.
  expect(push(stack, placeOf('/chat/2'))).toBe(stack)
})

// What counts is whether `chat` is present, not its value. `{ q: 'tag' }` lacks it, so chat 7 and
// its focus are carried over; `{ chat: '8' }` has it, so the old focus goes too; `{ chat:
// undefined }` has it and closes the chat.
test('the chat beside a list stays with its tab, until another one is given or it is to close', () => {
  const chats = (params: Params = {}) => placeOf({ pathname: '/(tabs)/chats', params } as Href)
  const stack = open({ pathname: '/(tabs)/chats', params: { chat: '7', focus: 'm' } }, '/(tabs)/people')
  const over = push(stack, placeOf('/u/ann'))
  for (const move of [push, replace, dismissTo]) {
    const to = (params?: Params) => addresses(move(over, chats(params)))
    expect(to({ q: 'tag' })).toEqual(['/chats?q=tag&chat=7&focus=m'])
    expect(to({ chat: '8' })).toEqual(['/chats?chat=8'])
    expect(to({ chat: undefined })).toEqual(['/chats'])
  }
  expect(push(push(stack, chats()), chats())).toHaveLength(1)
  const [shell] = push(stack, chats())
  // `focus` has to be cleared by name as well, since `setParams` keeps each parameter that the
  // change does not mention.
  expect(addresses(setParams([shell!], { chat: undefined, focus: undefined }))).toEqual(['/chats'])
})

// The front screen is removed first. Then `/chat/1` is lifted over `/chat/2`, while `/chat/2`
// already lies in front and stays where it is.
test('what takes the place of a screen closes no other', () => {
  const stack = open('/(tabs)/chats', '/chat/1', '/chat/2', '/u/one')
  expect(addresses(replace(stack, placeOf('/chat/1')))).toEqual(['/chats', '/chat/2', '/chat/1'])
  expect(addresses(replace(stack, placeOf('/chat/2')))).toEqual(['/chats', '/chat/1', '/chat/2'])
})

test('a parameter is changed or taken out of the address', () => {
  const stack = open({ pathname: '/(tabs)/chats', params: { q: 'x', open: '7' } })
  expect(addresses(setParams(stack, { q: undefined, open: '8' }))).toEqual(['/chats?open=8'])
})

// The empty list fails because a stack needs a front screen, and `[null]` must be refused without
// throwing.
test('only a stack of known screens is taken over from an older build', () => {
  expect(isUsable(open('/chat/1'))).toBe(true)
  for (const broken of [null, {}, [], [{ route: 'gone', key: '1', params: {} }], [null]])
    expect(isUsable(broken)).toBe(false)
})

/** The cards after each of these stacks: "address phase level", in the order of the page. */
function drawn(...stacks: Stack[]) {
  // Each stack is arranged over the cards left by the one before, so the first stack stands for a
  // fresh page.
  const cards = stacks.reduce<Card[]>((all, stack) => arrange(all, stack), [])
  return cards.map(({ screen, phase, level }) => `${addressOf(screen)} ${phase} ${level}`)
}

// Position in the list and level are separate: when chat 1 is opened again it keeps its second
// place in the page and rises from level 1 to 2, while chat 2 sinks to 1.
test('cards come over, leave, and never change their order in the page', () => {
  const one = open('/(tabs)/chats')
  const two = push(one, placeOf('/chat/1'))
  const three = push(two, placeOf('/chat/2'))
  const again = push(three, placeOf('/chat/1'))
  const replaced = replace(two, placeOf('/person/1'))
  expect(drawn(one)).toEqual(['/chats here 0'])
  expect(drawn(one, two)).toEqual(['/chats here 0', '/chat/1 coming 1'])
  expect(drawn(one, two, three, again)).toEqual(['/chats here 0', '/chat/1 coming 2', '/chat/2 here 1'])
  expect(drawn(one, two, three, one)).toEqual(['/chats here 0', '/chat/2 leaving 2'])
  expect(drawn(one, two, replaced)).toEqual(['/chats here 0', '/chat/1 replaced 1', '/person/1 coming 1'])
  // After a reload the screen beneath is drawn for the first time.
  expect(drawn(two, one)).toEqual(['/chat/1 leaving 1', '/chats here 0'])
})
