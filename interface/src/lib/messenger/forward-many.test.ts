// @vitest-environment jsdom
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { MessengerApi } from './api'
import { type Forwarding, forwardMany } from './forward-many'
import type { MessageView } from './records/message'
import { inOrderFor } from './send-queue'

/** What each chat got. A comment that is laid by goes out with the next copy. */
let chats: Record<string, string[]>
/**
 * Ids of the copies that were linked to their source.
 */
let links: string[]
let laidBy: Record<string, string>
/**
 * Asked before an operation does anything, so one that is refused leaves no trace in the chat.
 */
let fails: (operation: string, chat: string, what: string) => boolean
/** Of whose copy only the answer gets lost. */
let unheard: string | null

/**
 * Without `canLayBy` the comment has to go out as a message of its own.
 */
function connect(canLayBy: boolean) {
  const may = (operation: string, chat: string, what: string) => {
    if (fails(operation, chat, what)) throw new TypeError('Failed to fetch')
  }
  return {
    async stageForwardComment(chat, comment) {
      may('stage', chat, comment)
      if (canLayBy) laidBy[chat] = comment
      return canLayBy
    },
    async sendMessage(chat, body) {
      may('send', chat, body)
      chats[chat]!.push(body)
      return {} as MessageView
    },
    async forwardMessage({ id }, chat, author) {
      may('forward', chat, id)
      // The comment stands before the copy, and only one copy takes it along.
      if (laidBy[chat]) chats[chat]!.push(laidBy[chat])
      laidBy[chat] = ''
      chats[chat]!.push(author ? `${id} by ${author}` : id)
      // By now the copy is in the chat, so the sender sees a failure although the message arrived.
      if (unheard === id) throw new TypeError('Failed to fetch')
      return { id: `${chat} ${id}` } as MessageView
    },
    // Builds the same ids as `forwardMessage`, so that copies already noted can be told from the
    // one whose answer was lost.
    listMessages: async chat =>
      chats[chat]!.map(body => ({ id: `${chat} ${body}`, mine: true, body }) as MessageView),
    async setForwardLink(copy) {
      links.push(copy)
    },
  } as Partial<MessengerApi> as MessengerApi
}

/**
 * Only the third was forwarded before, so by itself it is the only one whose copy gets a link.
 */
const messages = ['1', '2', '3'].map(
  id => ({ id, body: id, forwardedFrom: id === '3' ? 'anna' : null }) as MessageView,
)
const order = (part: Partial<Forwarding> = {}): Forwarding => ({
  messages,
  targets: [{ id: 'a' }, { id: 'b' }, { id: 'c' }],
  comment: 'Look',
  hideAuthor: false,
  sourceOf: () => null,
  fromChannel: false,
  ...part,
})
const whole = ['Look', '1', '2', '3']

beforeAll(() => {
  vi.useFakeTimers()
  // Waits while sending pass by themselves, without a test having to move the clock.
  vi.setTimerTickMode('nextTimerAsync')
})
afterAll(() => void vi.useRealTimers())
beforeEach(() => {
  chats = { a: [], b: [], c: [] }
  links = []
  laidBy = {}
  fails = () => false
  unheard = null
})

it.each([true, false])(
  'sends the rest after a failure, with the comment once (laid by: %s)',
  async canLayBy => {
    // When 1 is refused, a comment that was laid by is still unsent and has to be withdrawn and
    // laid by again. When 2 is refused, it has already gone out and must not come twice.
    for (const refused of ['1', '2']) {
      chats = { a: [], b: [], c: [] }
      fails = (operation, chat, what) => operation === 'forward' && chat === 'b' && what === refused
      const reached: Forwarding['reached'] = new Map()
      const api = connect(canLayBy)
      await expect(forwardMany(api, order({ reached }))).rejects.toThrow()
      // The first failure ends it all, so chat c has got nothing yet.
      expect([chats.a, chats.c]).toEqual([whole, []])
      fails = () => false
      // The same `reached` tells what chat b already has; a new map would send everything there
      // again.
      await forwardMany(api, order({ reached, targets: [{ id: 'b' }, { id: 'c' }] }))
      expect(chats).toEqual({ a: whole, b: whole, c: whole })
    }
  },
)

it.each(['1', '2', '3'])('copies no text twice when only the answer to %s was lost', async id => {
  const reached: Forwarding['reached'] = new Map()
  const api = connect(true)
  // The first try stops in chat a, right after the copy got there. The second looks for that copy
  // before it sends the rest.
  unheard = id
  await expect(forwardMany(api, order({ reached }))).rejects.toThrow()
  unheard = null
  await forwardMany(api, order({ reached }))
  // The lost copy gets its link too, once it is found. With 3 there is nothing left to send to
  // chat a, and the link is set all the same.
  expect([chats, laidBy, links]).toEqual([
    { a: whole, b: whole, c: whole },
    { a: '', b: '', c: '' },
    ['a 3', 'b 3', 'c 3'],
  ])
})

it('sends no comment with something else that could not be withdrawn', async () => {
  const api = connect(true)
  // Both the forward and the withdrawal fail, so the comment stays laid by in chat a.
  fails = (operation, _, what) => operation === 'forward' || (operation === 'stage' && !what)
  await expect(forwardMany(api, order())).rejects.toThrow()
  expect(laidBy.a).toBe('Look')
  // Forwards would work now, but the old comment would go out with the first of them. So even an
  // order without a comment has to stop until the withdrawal succeeds.
  fails = (operation, _, what) => operation === 'stage' && !what
  await expect(forwardMany(api, order({ comment: '' }))).rejects.toThrow()
  fails = () => false
  await forwardMany(api, order({ comment: '' }))
  expect(chats.a).toEqual(['1', '2', '3'])
})

it.each([
  ['a message that was forwarded before', {}, ['a 3']],
  ['a channel’s posts', { fromChannel: true }, ['a 1', 'a 2', 'a 3']],
  ['nothing without its author', { fromChannel: true, hideAuthor: true }, []],
])('links to its source %s', async (_, part, expected) => {
  await forwardMany(connect(true), order({ ...part, targets: [{ id: 'a' }] }))
  expect(links).toEqual(expected)
})

it('forwards more than the server takes at once, and a text that is written meanwhile gets through', async () => {
  const api = connect(true)
  const many = Array.from({ length: 70 }, (_, n) => ({ id: `${n}` }) as MessageView)
  const times: number[] = []
  // Counted on top of the test's own texts: once five of these have gone out within ten seconds,
  // the next is refused.
  let others = 25
  /** Another device has just written, too. */
  fails = operation => {
    if (operation === 'stage') return false
    const last = times.filter(time => time > Date.now() - 10_000)
    if (last.length + others >= 30) {
      // The other device's texts count for one refusal only; from then on the limit applies to
      // what is sent here.
      others = 0
      throw { code: 'VE030' }
    }
    times.push(Date.now())
    return false
  }
  const asks = vi.spyOn(window, 'addEventListener')
  const forwarded = forwardMany(api, order({ messages: many, targets: [{ id: 'a' }] }))
  // Queued for the same chat while the forwarding is still going on.
  const written = inOrderFor('a', () => api.sendMessage('a', 'Wait, more is coming'))
  await Promise.all([forwarded, written])
  expect(asks).toHaveBeenCalledWith('beforeunload', expect.any(Function))
  expect(chats.a!.filter(body => /^\d/.test(body))).toEqual(many.map(({ id }) => id))
  // The 70 copies, the comment and the text written meanwhile.
  expect(chats.a).toHaveLength(72)
  // It needn't wait until all 70 are through.
  expect(chats.a!.indexOf('Wait, more is coming')).toBeLessThan(25)
})
