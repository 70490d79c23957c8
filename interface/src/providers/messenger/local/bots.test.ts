/*
 * Checks the demo's bots through the whole messenger object, from a message or a press to the
 * answer. Each test begins with a reset state and a clock moved by hand. Since the bots' code is
 * imported on demand, waiting for an answer means letting imports settle first and moving the
 * clock afterwards.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MessageView } from '@/lib/messenger/records/message'
import { createLocalApi, type LocalApi } from './api'
import { resetLocalState } from './core/saved-state'

const profile = { id: 'demo-user', displayName: 'Me' } as Parameters<typeof createLocalApi>[0]

let api: LocalApi
let heard: MessageView[]
beforeEach(() => {
  resetLocalState()
  vi.useFakeTimers()
  api = createLocalApi(profile)
  heard = []
})
afterEach(() => {
  api.dispose()
  vi.useRealTimers()
})

/**
 * Gives the message of the error, or null on success, so that refusals can be compared as plain
 * values.
 */
const codeOf = (work: Promise<unknown>) =>
  work.then(
    () => null,
    error => error.message,
  )

async function answerTo(chat: string, text: string) {
  const stop = api.watchMessages(chat, message => heard.push(message))
  await api.sendMessage(chat, text)
  // The timer of the answer may start only after an import, so the 599 ms are counted from here.
  await vi.dynamicImportSettled()
  await vi.advanceTimersByTimeAsync(599)
  expect(heard).toEqual([])
  await vi.advanceTimersByTimeAsync(4000)
  stop()
  // `splice(0)` empties the shared list too, so the next call in the same test starts with nothing
  // heard.
  return heard.splice(0).map(({ body }) => body)
}

it('answers what is meant for it, after 600 ms', async () => {
  expect(await answerTo('c-demobot', '/start@demobot')).toEqual([expect.stringContaining('демо-бот')])
  expect(await answerTo('c-demobot', '/Help')).toEqual(['Такой команды нет: /help'])
  await api.addBotAdmin('c-family', 'p-demobot')
  // Even as an admin the bot leaves a plain message alone, so the one answer is another member's.
  // Naming the bot makes it repeat the text.
  expect(await answerTo('c-family', 'Hi')).toEqual([expect.not.stringContaining('Hi')])
  expect(await answerTo('c-family', 'Hi @DemoBot')).toEqual(['Вы написали: «Hi @DemoBot»'])
})

// The first has a sign after 'bot', the second nothing before it, and the third is taken. The last
// is trimmed, lowercased and freed of its '@'.
it.each([
  ['mybot1', 'BT001'],
  ['bot', 'BT001'],
  ['demobot', 'BT002'],
  ['@My_Bot ', null],
])('makes of the handle %j a bot or refuses it: %s', async (handle, code) => {
  expect(await codeOf(api.createBot('Bot', handle))).toBe(code)
})

it('keeps what stood before a value that it refuses', async () => {
  const { id, token } = await api.createBot('Bot', 'my_bot')
  // The demo bot holds number 7000001, so the first new bot gets the next one.
  expect(token).toMatch(/^7000002:\w{35}$/)
  const commands = [{ command: 'Start', description: '' }]
  // The fields are applied in a fixed order: the name is changed, the capital in 'Start' is
  // refused, and privacy is never reached.
  expect(await codeOf(api.updateMyBot(id, { name: 'Other', commands, privacy: false }))).toBe('BT007')
  expect((await api.myBots())[1]).toMatchObject({ name: 'Other', commands: [], privacy: true })
  await api.updateMyBot(id, { joinGroups: false })
  expect(await codeOf(api.addBotAdmin('c-family', id))).toBe('BT014')
  expect(await codeOf(api.addBotAdmin('c-velmo', id))).toBeNull()
  expect(await codeOf(api.addBotAdmin('c-aigerim', id))).toBe('BT016')
})

it('answers a press once, when it is ready', async () => {
  await answerTo('c-demobot', '/start')
  const start = (await api.listMessages('c-demobot')).at(-1)!
  expect(await codeOf(api.pressBotButton(start.id, 'none'))).toBe('BT010')
  const press = await api.pressBotButton(start.id, 'like')
  expect(await api.botCallbackAnswer(press)).toBeNull()
  // The answer is ready at exactly 450 ms, and reading it removes it.
  await vi.advanceTimersByTimeAsync(450)
  expect(await api.botCallbackAnswer(press)).toMatchObject({ showAlert: false })
  expect(await api.botCallbackAnswer(press)).toBeNull()
})
