/*
 * Tests the bot features without a server: polling for a bot's answer, the memory of what bots
 * offer, the state of a reply keyboard, command suggestions, and the parsing and merging in the
 * bot form. Fake timers are set for each test, so waits of seconds or minutes pass at once and
 * only when a test advances them. Chats and the messenger api are bare objects with just the
 * fields that the tested code reads, cast to the expected types.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'
import { newDraftId } from '@/lib/messenger/ids'
import type { ReplyMarkup } from '@/lib/messenger/records/message'
import { waitForBot } from '@/lib/messenger/wait-for-bot'
import { chatBotsOf, commandsToPick, commandText } from './chat/chat-bots'
import { botCommandsOf, botInfoOf, forgetBot } from './known'
import { type BotForm, isBotHandle, parseCommandLines, takeSaved } from './manage/bot-form'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('waiting for a bot', () => {
  it('asks 27 times within 8 s', async () => {
    const ask = vi.fn(async () => null)
    const answer = waitForBot(ask)
    // Goes past the 8 s, so that the answer is settled before it is awaited below.
    await vi.advanceTimersByTimeAsync(9000)
    expect([await answer, ask.mock.calls.length]).toEqual([null, 27])
  })

  it('ends as soon as nobody wants the answer', async () => {
    let alive = true
    const ask = vi.fn(async () => (alive ? null : 'late'))
    const answer = waitForBot(ask, { alive: () => alive })
    // One question has been asked by now and the next is not yet due, so the count of 1 shows that
    // 'late' was never fetched.
    await vi.advanceTimersByTimeAsync(250)
    alive = false
    await vi.advanceTimersByTimeAsync(9000)
    expect([await answer, ask.mock.calls.length]).toEqual([null, 1])
  })
})

it('is asked once in five minutes, and again after a failure, a change or another sign-in', async () => {
  const botInfo = vi.fn(async () => null)
  const botCommandsIn = vi.fn().mockRejectedValueOnce(new Error('lost')).mockResolvedValue([])
  const api = { botInfo, botCommandsIn } as unknown as MessengerApi
  // Two questions at the same time share one call. The other three calls come after 300,000 ms,
  // after forgetBot, and with a copy of the api, which counts as another sign-in: four in all.
  await Promise.all([botInfoOf(api, 'b'), botInfoOf(api, 'b')])
  expect(botInfo).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(300_000)
  await botInfoOf(api, 'b')
  forgetBot('b')
  await botInfoOf(api, 'b')
  await botInfoOf({ ...api }, 'b')
  expect(botInfo).toHaveBeenCalledTimes(4)
  // The first round fails and still gives [], the second asks again, and the third is answered
  // from memory: two calls for three rounds.
  for (let n = 0; n < 3; n++) expect(await botCommandsOf(api, 'c')).toEqual([])
  expect(botCommandsIn).toHaveBeenCalledTimes(2)
})

describe('a bot’s keyboard', () => {
  const keys: ReplyMarkup = { keyboard: [['Yes']] }
  const once: ReplyMarkup = { ...keys, one_time_keyboard: true }
  const bot = (replyMarkup?: ReplyMarkup) => ({ id: 'k', mine: false, replyMarkup })
  const mine = (replyToId?: string) => ({ id: 'm', mine: true, replyToId })
  type Chat = { kind?: string; hasOlder?: boolean; hasNewer?: boolean }

  // Builds a chat around one session object. hold swaps the messages in that same session, so the
  // bots object keeps what it has seen before, while beyond is worked out just once, at the
  // opening.
  function open(messages: object[], { kind = 'dm', hasOlder = false, hasNewer = false }: Chat = {}) {
    const session = { messages, hasOlder, hasNewer }
    const now = { session, conversation: { kind }, view: 'messages', canCompose: true }
    const bots = chatBotsOf({ now: () => now } as never)
    const look = () => {
      const message = bots.keyboardIn(now as never)
      return message && (bots.isKeyboardOpen(message) ? 'open' : 'closed')
    }
    const hold = (...messages: object[]) => Object.assign(session, { messages })
    return { bots, look, hold, beyond: bots.keyboardBeyond(now as never) }
  }

  // In a direct chat an own message after the keyboard answers it; in a group only a reply to the
  // bot's message 'k' does. Without one_time_keyboard an answer closes nothing.
  it.each([
    ['open', 'for one use', [bot(once)], {}],
    ['closed', 'for one use, and answered', [bot(once), mine()], {}],
    ['open', 'for one use, where a group talked of something else', [bot(once), mine()], { kind: 'group' }],
    ['closed', 'for one use, and answered in a group', [bot(once), mine('k')], { kind: 'group' }],
    ['open', 'that stays, and was answered', [bot(keys), mine()], {}],
    [null, 'that was taken back', [bot(keys), bot({ remove_keyboard: true })], {}],
  ])('is %s: one %s', (seen, _, messages, chat) => {
    expect(open(messages, chat).look()).toBe(seen)
  })

  it('closes once an answer of earlier is loaded, and stays beside what is written now', () => {
    const { look, hold } = open([bot(once)])
    expect(look()).toBe('open')
    hold(bot(once), mine())
    expect(look()).toBe('closed')

    const writing = open([bot(once)])
    expect(writing.look()).toBe('open')
    // The order matters: the message is first seen as a draft and then under its id 'm', and the
    // keyboard stays open through both. Above, the same 'm' appeared with no draft before it and
    // closed the keyboard.
    for (const id of [newDraftId(), 'm']) {
      writing.hold(bot(once), { ...mine(), id })
      expect(writing.look()).toBe('open')
    }
  })

  it('is asked for where the loaded messages don’t tell', () => {
    // The keyboard is among the loaded messages here, yet it does not count while newer ones are
    // missing.
    const old = open([bot(keys)], { hasNewer: true })
    expect([old.beyond, old.look()]).toEqual(['newer', null])
    const long = open([mine()], { hasOlder: true })
    expect([long.beyond, long.look()]).toEqual(['older', null])
    long.bots.hearKeyboard({ id: 'k', replyMarkup: keys })
    expect(long.look()).toBe('open')
    // An own message is loaded, so a keyboard for one use is closed as soon as it is heard of,
    // unlike the lasting one before it.
    long.bots.hearKeyboard({ id: 'l', replyMarkup: once })
    expect(long.look()).toBe('closed')
    expect(open([mine()]).beyond).toBe(null)
  })
})

it('suggests commands by their beginning, and says whom they mean where several bots listen', () => {
  const command = (botId: string, command: string) => ({
    botId,
    handle: `${botId}_bot`,
    command,
    description: '',
  })
  const all = Array.from({ length: 45 }, (_, n) => command('a', `c${n}`))
  const now = { commands: all, menuOpen: false, tail: { kind: 'command', word: 'c1' } }
  const pick = (more: object) => commandsToPick({ ...now, ...more } as never).length
  // 'c1' begins c1 and c10 to c19, which makes 11. An empty word fits all 45 but the list stops at
  // 30; the open menu below shows all of them.
  expect([pick({}), pick({ tail: { kind: 'command', word: '' } }), pick({ tail: null })]).toEqual([11, 30, 0])
  expect(pick({ menuOpen: true })).toBe(45)
  const [help, other] = [command('a', 'help'), command('b', 'help')]
  expect(commandText(help, [help, other], true)).toBe('/help@a_bot')
  expect([commandText(help, [help], true), commandText(help, [help, other], false)]).toEqual([
    '/help',
    '/help',
  ])
})

it.each([
  [
    '/Start – begin\n\n help ',
    [
      { command: 'start', description: 'begin' },
      { command: 'help', description: '' },
    ],
  ],
  ['a — b — c', [{ command: 'a', description: 'b — c' }]],
  ['hello world - greet', { bad: 'hello world' }],
  ['ping-pong', { bad: 'ping-pong' }],
])('reads the commands in %j', (text, commands) => {
  // A slash and capitals are dropped, blank lines are skipped, and the first dash with spaces
  // around it parts name and description. So 'ping-pong' is one bad name, and 'b — c' stays whole.
  expect(parseCommandLines(text)).toEqual(commands)
})

it('names the first command too many, and takes none away', () => {
  // Counted from 0, so the command after the first hundred is c100.
  const lines = Array.from({ length: 102 }, (_, n) => `/c${n} - Number ${n}`)
  expect(parseCommandLines(lines.slice(0, 100).join('\n'))).toHaveLength(100)
  expect(parseCommandLines(lines.join('\n'))).toEqual({ excess: '/c100' })
})

it('takes handles of 4 to 20 signs that end in "bot"', () => {
  const handles = [
    'weather_bot',
    'abot',
    `a${'b'.repeat(16)}bot`,
    'bot',
    '1bot',
    `a${'b'.repeat(17)}bot`,
    'botty',
  ]
  // The third has 1 + 16 + 3 = 20 signs and just fits. The others fail for having 3 signs, a digit
  // in front, 21 signs, and another ending.
  expect(handles.filter(isBotHandle)).toEqual(handles.slice(0, 3))
})

it('keeps what was typed while it was being saved', () => {
  const form = (name: string, commands: string) => ({ name, commands }) as BotForm
  // The forms are what is on the screen, what was sent and what came back. The name has changed
  // since it was sent and stays 'Ann'; the commands have not, so the saved 'a' replaces '/A'.
  expect(takeSaved(form('Ann', '/A'), form('An', '/A'), form('An', 'a'))).toMatchObject(form('Ann', 'a'))
})
