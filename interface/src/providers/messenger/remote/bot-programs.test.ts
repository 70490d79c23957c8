/*
 * Plays the program behind a bot over HTTP while Ann and Bob use the app's own API, and checks
 * that each side sees what the other did. All tests share one server and its two people, so bot
 * handles must differ between tests. Each bot from `makeBot` keeps its own place in its updates,
 * which `next` reads one at a time and in order. `called` gathers the methods used along the way,
 * and the last test needs all the others to have run before it.
 */
import { beforeAll, expect, it } from 'vitest'
import { botExamples } from '@/features/bots/manage/BotApiHelp'
import { config } from '@/lib/config'
import { waitForBot } from '@/lib/messenger/wait-for-bot'
import { methods } from '../../../../../server/bot-service'
import { callStrictly, results } from '../../../../../server/strict-client'
import { twoPeople } from './core/testing'

const here = twoPeople()
// The tests make nine bots in Ann's name, so the limit is raised before the first of them.
beforeAll(() => here.server.limit('new_bots', 100))
const called = new Set<string>()

/** A bot of Ann's with a program that takes no loose answers. */
async function makeBot(handle: string) {
  const bot = await here.ann.api.createBot('Strict', handle)
  let offset = 0
  // Notes the method before sending, so a refused call counts as well. A refusal is thrown with
  // the server's description, which is what the `toThrow` checks below look at.
  async function call(method: string, given: object = {}) {
    called.add(method)
    const { said } = await callStrictly(here.server.url, bot.token, method, given)
    if (!said.ok) throw new Error(said.description)
    return said.result
  }
  /** Confirms the last one. */
  async function next() {
    // Waits up to five seconds for one update. The one it returns stays unconfirmed until the next
    // read passes the offset after it. If nothing comes, `update` is undefined and the next line
    // fails the test.
    const [update] = await call('getUpdates', { offset, limit: 1, timeout: 5 })
    offset = update.update_id + 1
    return update
  }
  return { ...bot, call, next }
}

const reply_markup = { inline_keyboard: [[{ text: 'Vote', callback_data: 'vote' }]] }

it('a press in a chat and one under a find are answered', async () => {
  const { ann, bob } = here
  const { id, call, next } = await makeBot('press_bot')
  await ann.api.updateMyBot(id, { inline: true })
  // Plays one press from both sides: Bob presses, the program reads the update and answers by its
  // id, and only then is the answer awaited in the app. It takes any message with the button, so
  // it serves both the chat and the find.
  const pressed = async (message: string) => {
    const press = await bob.api.pressBotButton(message, 'vote')
    const { callback_query } = await next()
    expect(callback_query.data).toBe('vote')
    await call('answerCallbackQuery', { callback_query_id: callback_query.id, text: 'Counted' })
    expect(await waitForBot(() => bob.api.botCallbackAnswer(press))).toMatchObject({ text: 'Counted' })
    return callback_query
  }
  const chat = await bob.api.openDm(id)
  // The bot learns the number of the chat from this message, and everything it sends below depends
  // on it.
  await bob.api.sendMessage(chat, '/start')
  const { message } = await next()
  const chat_id = message.chat.id
  const sent = await call('sendMessage', { chat_id, text: '<b>Vote</b>', parse_mode: 'HTML', reply_markup })
  const shown = (await bob.api.listMessages(chat)).at(-1)!
  // The HTML of the program is kept in the app's own marks: `<b>Vote</b>` becomes `**Vote**`.
  expect(shown.body).toBe('**Vote**')
  const inChat = await pressed(shown.id)
  expect(inChat.message.message_id).toBe(sent.message_id)

  const query = await ann.api.botInlineQuery('press_bot', '', '', here.chat)
  const { inline_query } = await next()
  // Hides the imported `results` within this test.
  const results = [{ type: 'article', id: '1', title: 'A vote', reply_markup }]
  await call('answerInlineQuery', { inline_query_id: inline_query.id, results })
  await here.server.advance(2000)
  const underFind = await pressed(await ann.api.botInlineChoose(query, '1', here.chat))
  // The two messages stand in different chats, and the bot has to be able to tell them apart by
  // this value.
  expect(underFind.chat_instance).not.toBe(inChat.chat_instance)

  const { message_id } = sent
  // These three only have to be accepted, since `call` throws on a refusal.
  await call('editMessageText', { chat_id, message_id, text: 'Closed' })
  await call('editMessageReplyMarkup', { chat_id, message_id, reply_markup })
  await call('deleteMessage', { chat_id, message_id })
})

it('a command in a topic is answered there', async () => {
  const { ann } = here
  const { id, call, next } = await makeBot('topic_bot')
  const { id: room } = await ann.api.createGroup('Room', [])
  await ann.api.setTopics(room, true)
  const topic = await ann.api.createTopic(room, 'Plans')
  await ann.api.addBotAdmin(room, id)
  // Being added is an update too. It has to be read here, or the next read would return it instead
  // of the command.
  expect((await next()).my_chat_member).toMatchObject({
    chat: { type: 'group', title: 'Room' },
    old_chat_member: { status: 'left' },
    new_chat_member: { status: 'administrator', user: { username: 'topic_bot' } },
  })
  await ann.api.sendMessage(room, '/go', null, topic)
  const { message } = await next()
  expect(message.is_topic_message).toBe(true)
  const { message_thread_id, chat } = message
  const sent = await call('sendMessage', { chat_id: chat.id, message_thread_id, text: 'Here' })
  expect(sent).toMatchObject({ message_thread_id, is_topic_message: true })
  expect((await ann.api.listMessages(room)).at(-1)).toMatchObject({ body: 'Here', topicId: topic })
  // A thread that is no topic of the room is refused; the message doesn't land in the room at
  // large.
  await expect(call('sendMessage', { chat_id: chat.id, message_thread_id: 1, text: 'X' })).rejects.toThrow()

  await ann.api.sendMessage(room, '/go')
  expect((await next()).message).not.toHaveProperty('message_thread_id')
})

it('what another bot was told is not shown by an answer to it', async () => {
  const { ann } = here
  const [open, shy] = [await makeBot('open_bot'), await makeBot('shy_bot')]
  // The first bot hears all that is said in the room, the second keeps its privacy and hears only
  // what is meant for it.
  await ann.api.updateMyBot(open.id, { privacy: false })
  const { id: room } = await ann.api.createGroup('Room', [])
  for (const { id, next } of [open, shy]) {
    await ann.api.addBotAdmin(room, id)
    await next()
  }
  const answered = async (body: string) => {
    await ann.api.sendMessage(room, body)
    // Read from the open bot alone, as the shy one isn't told of ordinary talk and would wait in
    // vain. The numbers of chat and message are then used by both, so they must mean the same to
    // each bot.
    const { message } = await open.next()
    const reply_parameters = { message_id: message.message_id }
    const given = { chat_id: message.chat.id, text: 'So?', reply_parameters }
    const [one, other] = [await open.call('sendMessage', given), await shy.call('sendMessage', given)]
    return [one, other].map(({ reply_to_message }) => reply_to_message?.text)
  }
  // The shy bot's answer is sent all the same, but comes back without the text it answers. A
  // command reaches both bots, so both may see it quoted.
  expect(await answered('Among us')).toEqual(['Among us', undefined])
  expect(await answered('/help')).toEqual(['/help', '/help'])
})

it('a bot posts in a public channel by its handle, and in a private one that it was added to', async () => {
  const { ann, bob } = here
  const { id, call, next } = await makeBot('post_bot')
  const open = await ann.api.createChannel('Open', 'open_news', '', true)
  const closed = await ann.api.createChannel('Closed', '', '', false)
  // The channel was made as `open_news`, so capitals in a handle make no difference.
  const post = { chat_id: '@Open_News', text: 'News' }
  // That the channel is public isn't enough: before the bot is added it may not post.
  await expect(call('sendMessage', post)).rejects.toThrow('no_access')
  for (const channel of [open, closed]) await ann.api.addBotAdmin(channel, id)
  // Once more changes nothing, and is no news.
  await ann.api.addBotAdmin(closed, id)
  const { message_id } = await call('sendMessage', post)
  await call('editMessageText', { chat_id: post.chat_id, message_id, text: 'Newer' })
  // Updates come in the order of adding, so the first, of the open channel, is skipped. The closed
  // one has no handle, and the program learns its number only from the second.
  const [, { my_chat_member }] = [await next(), await next()]
  expect(my_chat_member.new_chat_member.can_post_messages).toBe(true)
  await call('sendMessage', { chat_id: my_chat_member.chat.id, text: 'Secret' })
  const last = async (channel: string) => (await ann.api.listMessages(channel)).at(-1)!.body
  expect([await last(open), await last(closed)]).toEqual(['Newer', 'Secret'])
  // Of the two updates read, the second `next` confirmed the first. The other is still there, and
  // adding the bot again would have made it two.
  expect(await call('getUpdates')).toHaveLength(1)
  // A person's handle leads nowhere.
  await bob.api.sendMessage(await bob.api.openDm(id), 'Hi')
  await expect(call('sendMessage', { chat_id: '@bobby', text: 'X' })).rejects.toThrow('no_access')
})

it('what is set for one chat or language leaves what all see', async () => {
  const { ann } = here
  const { id, call } = await makeBot('menu_bot')
  const set = (command: string, more: object = {}) =>
    call('setMyCommands', { commands: [{ command, description: '' }], ...more })
  const seen = async () => (await call('getMyCommands')).map(({ command }: { command: string }) => command)
  // As long as nothing is set for everybody, the German list is all there is and is shown. Once
  // there is a default, the same call no longer changes what is seen.
  await set('first', { language_code: 'de' })
  expect(await seen()).toEqual(['first'])
  await set('all', { scope: { type: 'default' } })
  await set('german', { language_code: 'de' })
  // The scope is given as JSON text here and as an object above; both forms have to be understood.
  for (const type of ['chat', 'chat_member', 'chat_administrators', 'all_chat_administrators'])
    await set('few', { scope: JSON.stringify({ type, chat_id: 1 }) })
  expect(await seen()).toEqual(['all'])
  const button = (text: string) => ({ type: 'web_app', text, web_app: { url: 'https://velmo.example/' } })
  await call('setChatMenuButton', { menu_button: button('All') })
  await call('setChatMenuButton', { menu_button: button('One'), chat_id: 7 })
  expect((await ann.api.botInfo(id))?.menuButton?.text).toBe('All')
})

it('only an offset that its own news have led to confirms them', async () => {
  const { ann } = here
  const { id, call } = await makeBot('old_bot')
  const chat = await ann.api.openDm(id)
  for (const text of ['One', 'Two']) await ann.api.sendMessage(chat, text)
  // Reading without an offset confirms nothing, so both messages are still there for the checks
  // that follow.
  const last = (await call('getUpdates')).at(-1).update_id
  // An offset 1000 beyond the right one is passed over and both updates stay; the right one, just
  // after the last, clears them.
  expect(await call('getUpdates', { offset: last + 1001 })).toHaveLength(2)
  expect(await call('getUpdates', { offset: last + 1 })).toHaveLength(0)
  // From here on the methods only have to be accepted, here with a flag given as the text 'True'.
  // The last test counts on their having been called.
  await call('setWebhook', { url: 'https://bots.example/' })
  await call('getWebhookInfo')
  await call('deleteWebhook', { drop_pending_updates: 'True' })
  await call('getMe')
})

it('a forward’s own words come first, and call a bot in a group', async () => {
  const { ann, bob } = here
  const { id, next } = await makeBot('forward_bot')
  const { id: room } = await ann.api.createGroup('Room', [])
  await ann.api.addBotAdmin(room, id)
  await next()
  const { id: found } = await bob.api.sendMessage(here.chat, 'The news')
  // The comment is laid down first and picked up by the forward, so the order of these two calls
  // matters. Its mention is what reaches the bot, whose privacy is on; the forwarded words alone
  // don't name it.
  await ann.db.rpc('stage_forward_comment', { p_to: room, p_comment: '@forward_bot look' })
  await ann.db.rpc('forward_text', { p_message: found, p_to: room })
  expect((await next()).message.text).toBe('@forward_bot look\nThe news')
})

it('each sample of the help reaches the server', async () => {
  const { token } = await here.ann.api.createBot('Sample', 'sample_bot')
  const [first, second, third] = botExamples(token).map(({ code }) =>
    code.replaceAll(`https://${config.webHost}`, here.server.url),
  )
  // Gives what stands between the quotes right after `before`: for `base_url("abc")` and
  // 'base_url(' it is abc. A sample that is worded differently fails here.
  const quoted = (code: string, before: string) => code.split(`${before}"`)[1]!.split('"')[0]!
  // Each address is put together the way its sample's library would do it. In the last one './' is
  // needed, because a token contains a colon and 'bot…:' at the start would be read as the scheme
  // of a URL.
  const addresses = [
    `${quoted(first!, 'from_base(')}/bot${token}/getMe`,
    `${quoted(second!, 'base_url(')}${token}/getMe`,
    new URL(`./bot${token}/getMe`, quoted(third!, 'apiRoot: ')),
  ]
  for (const address of addresses)
    expect(await (await fetch(address)).json()).toMatchObject({
      ok: true,
      result: { username: 'sample_bot' },
    })
})

it('no method is left out', () => {
  // `getUpdates` isn't among `methods` and is added by hand. A new method therefore needs both a
  // form in `results` and a call in one of the tests above.
  const all = [...Object.keys(methods), 'getUpdates'].sort()
  expect(Object.keys(results).sort()).toEqual(all)
  expect([...called].sort()).toEqual(all)
})
