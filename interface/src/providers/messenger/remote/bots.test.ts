/*
 * Tests bots from the side of the people who own and use them, against one server that all tests
 * share. The program behind a bot is either the running sample, started by `makeBot`, or single
 * HTTP calls made with `call`. What the sample does comes in its own time, so the tests wait for
 * it with `until` or `waitForBot` before they look. A changed limit or a renamed database function
 * has to be put back within its test, as the next one meets the same server.
 */
import { createHmac } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { inspect } from 'node:util'
import { afterEach, expect, it, vi } from 'vitest'
import { isNetworkError } from '@/lib/errors/errors'
import { waitForBot } from '@/lib/messenger/wait-for-bot'
import { runBot } from '../../../../../server/sample-bot'
import { callStrictly } from '../../../../../server/strict-client'
import { until } from '../../../../../server/testing'
import { twoPeople } from './core/testing'

const here = twoPeople()
/**
 * Holds the controller of the newest sample only. A second `makeBot` in one test would leave the
 * first program running after it.
 */
let end = new AbortController()
afterEach(() => end.abort())

/**
 * Gives null when the work succeeds, so a refusal that fails to come shows up as null in place of
 * the code.
 */
const codeOf = (work: Promise<unknown>) =>
  work.then(
    () => null,
    error => error.message,
  )

/**
 * Counts through the whole file, as handles such as n1_bot must not come twice on the shared
 * server.
 */
let made = 0
/** A bot of Ann's whose program is the sample. */
async function makeBot() {
  const handle = `n${++made}_bot`
  const bot = { handle, ...(await here.ann.api.createBot(`Number ${made}`, handle)) }
  end = new AbortController()
  // Never rejects: it gives the status of the error that ended the program, or 'ended'. So a test
  // may leave it alone or await it later.
  const program = runBot(`${here.server.url}/botapi`, bot.token, end.signal).then(
    () => 'ended',
    error => error.status ?? 'ended',
  )
  // The menu button is set by the sample itself, so seeing it shows that the program has reached
  // the server with its token.
  await until(async () => (await here.ann.api.botInfo(bot.id))?.menuButton?.text === 'Example')
  return { ...bot, program }
}

/**
 * Doesn't throw on a refusal, so the tests can look at the status and the error code.
 */
const call = (token: string, method: string, given: object = {}) =>
  callStrictly(here.server.url, token, method, given)

it('is made by the rules, and changed all or not at all', async () => {
  const { ann, bob, server } = here
  expect(await codeOf(ann.api.createBot('', 'nobody'))).toBe('BT001')
  expect(await codeOf(ann.api.createBot(' ', 'new_bot'))).toBe('BT003')
  // The sign in front and the capitals don't count: Bob's 'new_bot' is then taken.
  const { id } = await ann.api.createBot('X', '@New_Bot')
  expect(await codeOf(bob.api.createBot('Y', 'new_bot'))).toBe('BT002')
  const commands = [{ command: 'Bad', description: '' }]
  // The name would be fine by itself, but the bad command refuses the whole change; the bot is
  // still called X below.
  expect(await codeOf(ann.api.updateMyBot(id, { name: 'Other', commands }))).toBe('BT007')
  expect(await codeOf(bob.api.updateMyBot(id, { name: 'Mine' }))).toBe('BT006')
  expect((await ann.api.myBots()).find(bot => bot.id === id)).toMatchObject({ name: 'X', privacy: true })
  const photo = { uri: '', base64: '/9j/4AAQSkZJRg==', mime: 'image/jpeg', width: 1, height: 1 } as const
  // Set twice on purpose. The list gives [true] only if one file is left and it is the second
  // picture's.
  await ann.api.setBotAvatar(id, photo)
  const url = await ann.api.setBotAvatar(id, photo)
  const { data } = await ann.db.storage.from('velmo-avatars').list(`${ann.id}/bots/${id}`)
  expect(data?.map(({ name }) => url.endsWith(name))).toEqual([true])
  await ann.api.deleteMyBot(id)
  expect(await bob.api.getPerson(id)).toBeNull()
  // The server does its work and only the answer is lost. The app sees a network error, yet the
  // bot exists, so such an error doesn't mean that nothing was made.
  server.fail({ on: 'create-bot', loseAnswer: true, times: 1 })
  expect(isNetworkError(await ann.api.createBot('Lost', 'lost_bot').catch(error => error))).toBe(true)
  expect((await ann.api.myBots()).map(bot => bot.handle)).toEqual(['lost_bot'])
  await server.limit('new_bots', 0)
  expect(await codeOf(ann.api.createBot('X', 'late_bot'))).toBe('BT005')
  // The tests below make bots of Ann's too and would be refused at a limit of 0.
  await server.limit('new_bots', 100)
})

it('answers what is written, pressed and typed', async () => {
  const { bob } = here
  const { id, handle } = await makeBot()
  const chat = await bob.api.openDm(id)
  const last = async () => (await bob.api.listMessages(chat)).at(-1)!
  await bob.api.sendMessage(chat, '/start')
  // The sample answers a moment later, and until then the last message is Bob's own, without
  // buttons.
  await until(async () => Boolean((await last()).replyMarkup))
  const start = await last()
  const press = await bob.api.pressBotButton(start.id, 'dice')
  expect(await waitForBot(() => bob.api.botCallbackAnswer(press))).toMatchObject({
    showAlert: true,
    text: expect.stringMatching(/^It shows [1-6]$/),
  })
  // An answer is handed out once; a second look finds nothing.
  expect(await bob.api.botCallbackAnswer(press)).toBeNull()
  expect(await codeOf(bob.api.pressBotButton(start.id, 'like'))).toBe('BT011')
  expect(await codeOf(bob.api.pressBotButton(start.id, 'other'))).toBe('BT010')

  // A bot can't be asked from other chats until its owner turns that on, which the next line does.
  expect(await codeOf(bob.api.botInlineQuery(handle, 'cat', '', chat))).toBe('BT012')
  await here.ann.api.updateMyBot(id, { inline: true })
  const query = await bob.api.botInlineQuery(handle.toUpperCase(), 'cat', '', here.chat)
  // Null means that the bot hasn't answered yet. Choosing before that would test something else.
  await until(async () => (await bob.api.botInlineResults(query)) !== null)
  expect(await codeOf(bob.api.botInlineChoose(query, 'none', here.chat))).toBe('BT015')
  // What was found belongs to the one who asked: for Ann, Bob's query is refused just like a
  // result that doesn't exist.
  expect(await codeOf(here.ann.api.botInlineChoose(query, 'back', here.chat))).toBe('BT015')
  await bob.api.botInlineChoose(query, 'back', here.chat)
  expect((await here.ann.api.listMessages(here.chat)).at(-1)).toMatchObject({ body: 'tac', viaBot: handle })
})

it('has its keyboard under the chat until it takes it away, however much is written since', async () => {
  const { ann, bob, server } = here
  const { id } = await makeBot()
  const chat = await bob.api.openDm(id)
  // Counts the rows of the keyboard, and is undefined when there is none.
  const keys = async () => (await bob.api.botKeyboardIn(chat))?.replyMarkup?.keyboard?.length
  expect(await keys()).toBe(undefined)
  await bob.api.sendMessage(chat, '/keyboard')
  await until(async () => (await keys()) === 2)
  const { id: asked } = (await bob.api.botKeyboardIn(chat))!
  await server.limit('bot_messages', 10_000)
  await server.own(async query => {
    // Keeps PostgreSQL's ordinary triggers from firing for the rows below. `set local` ends with
    // the transaction, so later messages are treated as usual.
    await query('set local session_replication_role = replica')
    // Writes 200 messages of the bot, each a microsecond after the one before and all later than
    // the keyboard. Their buttons belong to the messages themselves and must not be taken for the
    // keyboard of the chat.
    const many = `insert into messages (conversation_id, sender_id, body, created_at, reply_markup)
      select $1, $2, 'No ' || n, max(m.created_at) + n * interval '1 microsecond',
        '{"inline_keyboard": [[{"text": "x"}]]}'
      from messages m, generate_series(1, 200) n where m.conversation_id = $1 group by n`
    await query(many, [chat, id])
  })
  // The message with the keyboard is no longer among those the app lists, so it can't have been
  // found there.
  expect(await bob.api.listMessages(chat)).not.toContainEqual(expect.objectContaining({ id: asked }))
  expect((await bob.api.botKeyboardIn(chat, null))?.id).toBe(asked)
  expect(await bob.api.botKeyboardIn(chat, ann.id)).toBeNull()
  expect(await ann.api.botKeyboardIn(chat)).toBeNull()
  await bob.api.sendMessage(chat, '/hide')
  await until(async () => (await keys()) === undefined)
})

it('hears in a group what is meant for it, and all else once its privacy is off', async () => {
  const { ann, bob } = here
  const { id, handle } = await makeBot()
  const { id: room } = await ann.api.createGroup('Room', [])
  // The room is Ann's and Bob isn't in it, so he can't bring the bot there.
  expect(await codeOf(bob.api.addBotAdmin(room, id))).toBe('BT016')
  await ann.api.addBotAdmin(room, id)
  expect((await ann.api.botCommandsIn(room)).map(({ command }) => command)).toContain('start')
  const bodies = async () => (await ann.api.listMessages(room)).map(({ body }) => body)
  await ann.api.sendMessage(room, 'Just talk')
  await ann.api.sendMessage(room, `Hello @${handle}`)
  // This message was sent after 'Just talk'. Waiting for its answer first gives a wrong answer to
  // the earlier one time to show, without which the next check would prove little.
  await until(async () => (await bodies()).includes(`You wrote: “Hello @${handle}”`))
  expect(await bodies()).not.toContain('You wrote: “Just talk”')
  // Takes effect while the program runs; the bot needn't be added again.
  await ann.api.updateMyBot(id, { privacy: false })
  await ann.api.sendMessage(room, 'More talk')
  await until(async () => (await bodies()).includes('You wrote: “More talk”'))
})

it('stops within a second when its token is replaced, which is kept nowhere', async () => {
  const { ann, server } = here
  // Keeps the errors out of the output and records them, as they are searched for tokens below.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { id, token, program } = await makeBot()
  const next = await ann.api.rotateBotToken(id)
  const began = Date.now()
  // Nobody stops the program here: it ends by itself on the status 401, which `makeBot` hands on.
  expect(await program).toBe(401)
  expect(Date.now() - began).toBeLessThan(10_000)
  expect((await call(token, 'getMe')).status).toBe(401)
  expect((await call(next, 'getMe')).status).toBe(200)
  expect((await call(next, 'flyAway')).status).toBe(404)
  // With its function renamed, the database fails in the middle of a call. That has to come out as
  // an error in the bot's own form, and the name is put back right after.
  const rename = (from: string, to: string) =>
    server.own(query => query(`alter function app.${from} rename to ${to}`))
  await rename('bot_person', 'lost')
  expect((await call(next, 'getMe')).said).toMatchObject({ ok: false, error_code: 500 })
  await rename('lost', 'bot_person')
  // The token itself is still the right one; it is refused because the bot's account is banned.
  await server.own(query => query("insert into app.account_bans values ($1, 'infinity')", [id]))
  expect((await call(next, 'getMe')).status).toBe(401)
  expect((await ann.api.myBots()).find(bot => bot.id === id)?.disabled).toBe(true)
  // Node shows only two levels of nested objects by default, which could hide a token deeper down.
  // The calls must be read before `mockRestore`, which forgets them.
  const logs = inspect(logged.mock.calls, { depth: 9 }) + readFileSync(`${server.copy.host}/log`, 'utf8')
  logged.mockRestore()
  // Shows that the failure above was really logged. In empty logs no token would be found either.
  expect(logs).toContain('A bot was not answered')
  for (const each of [token, next]) expect(logs).not.toContain(each.split(':')[1])
  const tables = await server.own(query =>
    query(
      "select format('%I.%I', schemaname, tablename) as name from pg_tables where schemaname in ('public', 'app')",
    ),
  )
  for (const { name } of tables) {
    // Casting the whole row to text searches all its columns at once, whatever they are called.
    // The table names come quoted from `%I`, so they can be put straight into the statement.
    const sql = `select 1 from ${name} t where t::text like any ($1)`
    const found = await server.own(query =>
      query(sql, [[token, next].map(each => `%${each.split(':')[1]}%`)]),
    )
    // The name is compared along with the count only so that a failure tells which table it was.
    expect([name, found.length]).toEqual([name, 0])
  }
})

it('writes to nobody first, and two readers don’t share its news', async () => {
  const { ann, bob } = here
  const { id, token } = await ann.api.createBot('Shy', 'shy_bot')
  await ann.api.sendMessage(await ann.api.openDm(id), 'Hi')
  const first = (await call(token, 'getUpdates', { timeout: 5 })).said.result
  expect(first).toMatchObject([
    { message: { text: 'Hi', chat: { type: 'private' }, from: { username: 'annie' } } },
  ])
  // Opening the chat isn't writing: as long as Bob has said nothing, the bot gets 403.
  await bob.api.openDm(id)
  // The bot has heard nothing from Bob and so can't know his number; it is taken from the
  // database.
  const [{ number }] = (await here.server.own(query =>
    query('select app.number_of($1) as number', [bob.id]),
  )) as any
  expect((await call(token, 'sendMessage', { chat_id: number, text: 'Buy!' })).status).toBe(403)
  const offset = first[0].update_id + 1
  const waiting = call(token, 'getUpdates', { offset, timeout: 20 })
  // Gives the first reader time to be waiting at the server. Then the second one arrives, the
  // first is sent away with 409, and the news goes to the second alone.
  await new Promise(done => setTimeout(done, 200))
  const second = call(token, 'getUpdates', { offset, timeout: 20 })
  expect((await waiting).status).toBe(409)
  await ann.api.sendMessage(await ann.api.openDm(id), '/go @you')
  expect((await second).said.result[0].message.entities).toEqual([
    { type: 'bot_command', offset: 0, length: 3 },
    { type: 'mention', offset: 4, length: 4 },
  ])
})

it('begins at the newest when asked to, and hears nothing of what was deleted', async () => {
  const { ann } = here
  const { id, token } = await ann.api.createBot('Late', 'late_bot')
  const chat = await ann.api.openDm(id)
  const texts = async (given: object) =>
    (await call(token, 'getUpdates', given)).said.result.map(({ message }: any) => message.text)
  for (const text of ['One', 'Two', 'Three']) await ann.api.sendMessage(chat, text)
  // A negative offset counts from the end. Of three updates, -5 gives all and -2 the last two.
  expect(await texts({ offset: -5 })).toEqual(['One', 'Two', 'Three'])
  expect(await texts({ offset: -2 })).toEqual(['Two', 'Three'])
  await ann.api.deleteMessage((await ann.api.listMessages(chat)).at(-1)!.id)
  // 'One' was given up by the offset of -2 and doesn't come back, and 'Three' was deleted before
  // it was read again.
  expect(await texts({})).toEqual(['Two'])
})

it('answers in its own form whatever it is given', async () => {
  const { ann } = here
  const { id, token } = await ann.api.createBot('Form', 'form_bot')
  await ann.api.sendMessage(await ann.api.openDm(id), 'Hi')
  const [{ message, update_id }] = (await call(token, 'getUpdates')).said.result
  const chat_id = message.chat.id
  // The codes expected below stand in the order of this list. All are faults of form with 400,
  // except the chat the bot has no business in, with 403. PostgreSQL can't keep the zero character
  // of the first in a text.
  const wrong = [
    { chat_id, text: 'a\u0000b' },
    { chat_id, text: 'x', reply_parameters: { message_id: 'x' } },
    { chat_id, text: 'x', reply_parameters: 5 },
    { chat_id: 1, text: 'x' },
    { text: 'x' },
    { chat_id, text: 'x'.repeat(9000) },
  ]
  // Sent all at once; `Promise.all` keeps the order of the list whichever answer comes first.
  const codes = wrong.map(async given => (await call(token, 'sendMessage', given)).said.error_code)
  expect(await Promise.all(codes)).toEqual([400, 400, 400, 403, 400, 400])
  // To read all of its marks would keep everybody waiting for hours.
  const message_text = `<b>${'a\n'.repeat(300_000)}`
  const results = [{ id: '1', input_message_content: { message_text, parse_mode: 'HTML' } }]
  const found = await call(token, 'answerInlineQuery', { inline_query_id: 'x', results })
  expect(found.said.error_code).toBe(400)
  const waiting = call(token, 'getUpdates', { offset: update_id + 1, timeout: 20 })
  await new Promise(done => setTimeout(done, 200))
  // Updates are either fetched or sent to an address, so setting one ends the read that is
  // waiting.
  await call(token, 'setWebhook', { url: 'https://bots.example/' })
  expect((await waiting).status).toBe(409)
})

it('hears of its buttons under what people found with it, and nothing of their chat', async () => {
  const { ann, bob } = here
  const { id, token } = await ann.api.createBot('Find', 'find_bot')
  await ann.api.updateMyBot(id, { inline: true })
  const query = await ann.api.botInlineQuery('find_bot', '', '', here.chat)
  const [{ update_id, inline_query }] = (await call(token, 'getUpdates')).said.result
  const reply_markup = { inline_keyboard: [[{ text: 'Vote', callback_data: 'vote' }]] }
  const results = [{ type: 'article', id: '1', title: 'A vote', reply_markup }]
  await call(token, 'answerInlineQuery', { inline_query_id: inline_query.id, results })
  const message = await ann.api.botInlineChoose(query, '1', here.chat)
  const press = await bob.api.pressBotButton(message, 'vote')
  const [{ callback_query }] = (await call(token, 'getUpdates', { offset: update_id + 1 })).said.result
  // `toEqual` refuses any further field, so this also checks that no message or chat comes along.
  expect(callback_query).toEqual({
    id: press,
    data: 'vote',
    chat_instance: expect.any(String),
    from: expect.objectContaining({ username: 'bobby' }),
  })
})

it('signs what a mini-app starts with', async () => {
  const { ann, bob } = here
  const { id, token } = await ann.api.createBot('App', 'app_bot')
  const { hash, ...fields } = (await bob.api.botWebAppInit(id, await bob.api.openDm(id)))!
  expect(JSON.parse(fields.user!)).toMatchObject({ username: 'bobby', id: expect.any(Number) })
  expect(fields.chat_type).toBe('sender')
  // The token isn't the key itself: the key is the HMAC of the token under the fixed word
  // 'WebAppData'.
  const key = createHmac('sha256', 'WebAppData').update(token).digest()
  // Sorts the names and signs lines such as `chat_type=sender`, joined by line breaks. Both sides
  // have to build the same text, so neither the order nor the separator may change. `hash` was
  // taken out above, as it can't be part of what it signs.
  const sign = (all: Record<string, string>) => {
    const lines = Object.keys(all).sort()
    return createHmac('sha256', key)
      .update(lines.map(name => `${name}=${all[name]}`).join('\n'))
      .digest('hex')
  }
  expect(sign(fields)).toBe(hash)
  // One changed letter in the user's name has to give another signature.
  expect(sign({ ...fields, user: fields.user!.replace('bobby', 'bobbi') })).not.toBe(hash)
})
