/*
 * Drives chats with bots through a browser page. The first two tests open the app by itself, the
 * others open it against a test server that is started once for the whole file. That setup joins
 * one person, has her create a bot, opens their chat and runs the bot's program beside the tests.
 * The chat is shared, so what one test writes or inserts there is still there for the next, and
 * the last two add messages to it by the hundred or thousand. Tests that need a bot or friend of
 * their own create one with a numbered name.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runBot } from '../server/sample-bot'
import { callStrictly } from '../server/strict-client'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, newPerson, openApp } from './support/app'
import { countDraws, drawsRest, takeDraws } from './support/draws'
import { openOnline, sessionOf } from './support/online'

let server: TestServer
let ann: Somebody
let helper: string
let chat: string
/**
 * Its signal is handed to the bot's program, which would otherwise have no notice that the tests
 * are over.
 */
const end = new AbortController()
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie', 'Ann Lee')
  const bot = await good(
    ann.db.functions.invoke('create-bot', { body: { name: 'Helper', handle: 'help_bot' } }),
  )
  // Without this switch the bot would not be set up for inline queries, which the test of what was
  // typed relies on.
  await good(ann.db.rpc('update_my_bot', { p_bot: bot.id, p_patch: { inline: true } }).select())
  helper = bot.id
  chat = await good(ann.db.rpc('open_dm', { p_other: bot.id }))
  // Not awaited, because the program has to run while the tests do. The empty catch keeps a
  // rejection, such as one from the abort at the end, from counting as an unhandled error, which
  // would fail the run.
  void runBot(`${server.url}/botapi`, bot.token, end.signal).catch(() => {})
})
afterAll(async () => {
  // The bot is told to stop first, so that it is not left calling a server that has already
  // closed.
  end.abort()
  await closeApp()
  await server.close()
})

test('the demo’s bot shows what buttons and commands can do', async () => {
  const page = await openApp({ path: '/chats?chat=c-demobot' })
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  // Looks inside articles, so a button with the same words does not pass for a message.
  const said = (words: string | RegExp) => page.locator('article').getByText(words).waitFor()
  const field = page.getByRole('main').locator('textarea')

  // Pressed by key instead of clicked, to show that the focus then moves from the button into the
  // field.
  await page.getByRole('button', { name: 'Start', exact: true }).press('Enter')
  await expect.poll(() => field.evaluate(element => element === document.activeElement)).toBe(true)
  await press('🎲 Бросить кубик')
  await page
    .getByRole('dialog')
    .getByText(/Выпало [1-6]/)
    .waitFor()
  await page.keyboard.press('Escape')
  await press('👍 Нравится')
  await page.getByText('Спасибо! 👍').waitFor()
  await page.getByRole('button', { name: '❤️ Понравилось' }).waitFor()

  // Typed key by key, since the suggestions have to follow the typing. Escape puts them away, and
  // the next letter, which makes it "/ke", has to bring them back.
  await field.pressSequentially('/k')
  await page.getByRole('button', { name: /^\/keyboard/ }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /^\/keyboard/ }).waitFor({ state: 'detached' })
  await field.pressSequentially('e')
  await press(/^\/keyboard/)
  await said('Выберите ответ')
  // The hint in the empty field comes with the bot's keyboard.
  expect(await field.getAttribute('placeholder')).toBe('Да или нет?')
  await press('Позже')
  await said('Вы написали: «Позже»')
  // The keyboard is gone after one use. Counting once is enough, because the bot's reply has
  // already been waited for.
  expect(await page.getByRole('button', { name: 'Позже', exact: true }).count()).toBe(0)

  // What was being written gives way to a question, and comes back.
  await field.fill('Half a thought')
  await press('Спросить в поле ввода')
  await expect.poll(() => field.inputValue()).toBe('@demobot кот')
  // The offered result is the query in capitals. Choosing it sends it, and the half-written text
  // then returns to the field.
  await press('КОТ')
  await said('КОТ')
  expect(await field.inputValue()).toBe('Half a thought')
  expect(page.errors).toEqual([])
})

test('one makes a bot, sets it up, and takes it into a group', async () => {
  const page = await openApp({ path: '/bots' })
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  await page.getByPlaceholder('For example, Helper').fill('Weather')
  await page.getByPlaceholder('helper_bot').fill('@Weather_Bot ')
  await press('Create a bot')
  const token = await page.getByText(/^\d+:\w{35}$/).innerText()
  await press('Set up bot')

  await page.getByRole('heading', { name: 'Token' }).waitFor()
  // The number before the colon, twelve dots and the last four characters: "123:abc…wxyz" becomes
  // "123:••••••••••••wxyz". The full token may not appear on this page again.
  const masked = `${token.split(':')[0]}:••••••••••••${token.slice(-4)}`
  expect(await page.getByRole('main', { name: '@weather_bot' }).innerText()).not.toContain(token)
  await page.getByText(masked, { exact: true }).waitFor()
  // The second line has a blank inside the command's name, so saving is refused with a dialog that
  // quotes that line.
  await page.getByLabel('Commands').fill('/Now – the weather\nhello world - no')
  await press('Save')
  await page.getByRole('dialog').getByText('hello world').waitFor()
  await page.keyboard.press('Escape')
  // Three liberties in one text: a slash with a capital and a short dash, an empty line, and a
  // command without a description. Saved, it comes back as "now — the weather" and "week".
  await page.getByLabel('Commands').fill('/Now – the weather\n\nweek')
  await press('Save')
  await expect.poll(() => page.getByLabel('Commands').inputValue()).toBe('now — the weather\nweek')
  // With nothing left to save the button is off. No polling is needed, since the tidied text above
  // shows that saving is done.
  expect(await page.getByRole('button', { name: 'Save' }).getAttribute('aria-disabled')).toBe('true')
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toContain(
    token,
  )

  // Changes the path under the present origin, and the reload then opens it as a fresh page.
  await page.evaluate(() => history.pushState(null, '', '/members/c-family?filter=bot'))
  await page.reload()
  // The beginning of a handle is enough to find the bot, whatever its capitals.
  await page.getByPlaceholder(/Bot username/).fill('@DemoB')
  await press(/Демо-бот/)
  await page.getByRole('dialog').getByRole('button', { name: 'Add a bot' }).click()
  await page.getByText('Bot added').waitFor()
  expect(page.errors).toEqual([])
})

test('a bot on the server is asked once for what was typed, and not at all once the person has left', async () => {
  const page = await openOnline(server, ann, { path: `/chats?chat=${chat}` })
  // Collects the page's calls to the bots' functions, with the query if there is one, as in
  // "bot_inline_query cats". The POST check leaves out preflight requests to the same address.
  const asked: string[] = []
  page.on('request', request => {
    const name = /rpc\/(bot_\w+|press_\w+)$/.exec(request.url())?.[1]
    if (name && request.method() === 'POST')
      asked.push(`${name} ${request.postDataJSON().p_query ?? ''}`.trim())
  })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Start')
  await press('Never answers')
  const waiting = page.getByRole('button', { name: 'Never answers', exact: true })
  await expect.poll(() => waiting.getAttribute('aria-busy')).toBe('true')
  // Others go on meanwhile.
  await press('Ask in the field')
  const field = page.getByRole('main').locator('textarea')
  expect(await field.inputValue()).toBe('@help_bot cat')
  // The query that the button put there would go on asking, so the field is emptied before the
  // counting starts.
  await field.fill('')

  // Emptied in place, because the listener above holds on to this same array.
  asked.length = 0
  await field.pressSequentially('@help_bot ca')
  // The pause between these letters is short enough to count as one go. A single query for "cats"
  // may leave the page, and none for "ca" or "cat".
  await field.pressSequentially('ts', { delay: 50 })
  await page.getByRole('button', { name: 'CATS', exact: true }).waitFor()
  expect(asked.filter(name => name.startsWith('bot_inline_query'))).toEqual(['bot_inline_query cats'])
  // From here on the results come back as null, so the page has a query without an answer when the
  // chat is closed.
  server.fail({ on: 'bot_inline_results', answer: { status: 200, json: null } })
  await field.pressSequentially('!')
  await expect.poll(() => asked).toContain('bot_inline_query cats!')
  await page.getByRole('button', { name: 'Close chat' }).click()
  // Lets requests that were already on their way pass. The full second after that has to stay
  // silent.
  await page.waitForTimeout(300)
  asked.length = 0
  await page.waitForTimeout(1000)
  expect(asked).toEqual([])
  expect(page.errors).toEqual([])
})

/**
 * Numbers the people and bots that tests add. They stay on the shared server, so a handle used
 * twice would clash.
 */
let friends = 0

test('buttons under what a friend has found belong to the bot', async () => {
  const bob = await server.join(`bobby${++friends}`, 'Bob Ray')
  const handle = `seek${friends}_bot`
  const bot = await good(ann.db.functions.invoke('create-bot', { body: { name: 'Seeker', handle } }))
  await good(ann.db.rpc('update_my_bot', { p_bot: bot.id, p_patch: { inline: true } }).select())
  // Speaks for the bot over its HTTP interface. No program runs for this bot, so the test itself
  // fetches the updates and answers them.
  const call = async (method: string, given: object = {}) =>
    (await callStrictly(server.url, bot.token, method, given)).said.result
  const p_conversation = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const p_query = await good(
    bob.db.rpc('bot_inline_query', { p_bot_handle: handle, p_query: 'cats', p_offset: '', p_conversation }),
  )
  // Bob's query above has been awaited, so its update is already there to be fetched. Its number
  // is the starting point for the later fetches.
  const [{ update_id, inline_query }] = await call('getUpdates')
  const inline_keyboard = [
    [{ text: 'Search again', switch_inline_query_current_chat: 'dogs' }],
    [{ text: 'Vote', callback_data: 'vote' }],
    [{ text: 'See all', web_app: { url: 'https://velmo.example/apps/demo/' } }],
  ]
  const results = [{ type: 'article', id: '1', title: 'Three cats', reply_markup: { inline_keyboard } }]
  await call('answerInlineQuery', { inline_query_id: inline_query.id, results })
  // Bob sends the result into his chat with Ann, so the buttons she sees stand under a message
  // from him and not from the bot.
  await good(bob.db.rpc('bot_inline_choose', { p_query, p_result_id: '1', p_conversation }))

  const page = await openOnline(server, ann, { path: `/chats?chat=${p_conversation}` })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Search again')
  await expect.poll(() => page.getByRole('main').locator('textarea').inputValue()).toBe(`@${handle} dogs`)
  await press('Vote')
  // The field has asked for dogs meanwhile.
  let callback: { id: string } | undefined
  // Starts after the update already handled, and moves past each one it reads. The query for
  // "dogs" carries no callback, so it is passed over and the loop asks again, until the vote
  // arrives.
  for (let offset = update_id + 1; !callback; )
    for (const update of await call('getUpdates', { offset, timeout: 5 })) {
      offset = update.update_id + 1
      callback ??= update.callback_query
    }
  const answer = { callback_query_id: callback.id, text: 'Counted', show_alert: true }
  await call('answerCallbackQuery', answer)
  await page
    .getByRole('dialog', { name: `@${handle}` })
    .getByText('Counted')
    .waitFor()
  await page.keyboard.press('Escape')
  // Listens before the press, since the request could be gone by the time the click returns.
  const signed = page.waitForRequest(/rpc\/bot_webapp_init/)
  await press('See all')
  // The mini app has to be opened for the bot, although Bob is the one who sent the message.
  expect((await signed).postDataJSON().p_bot).toBe(bot.id)
  await page.locator('[data-route="mini-app"]').getByText('Seeker', { exact: true }).waitFor()
})

test('whoever has a group open is offered the commands of a bot that somebody adds', async () => {
  const bob = await server.join(`bobby${++friends}`, 'Bob Ray')
  const group = await good(ann.db.rpc('create_group', { p_title: 'Rowers', p_member_ids: [] }))
  const join = 'insert into conversation_members (conversation_id, user_id) values ($1, $2)'
  // Puts Bob into the group directly in the database, without an invitation.
  await server.own(query => query(join, [group.id, bob.id]))
  const page = await openOnline(server, bob, { path: `/chat/${group.id}` })
  // The page has the group loaded before the bot joins, so the commands can't come from the first
  // load.
  await page.getByRole('main').getByText('2 members').waitFor()
  const { error } = await ann.db.rpc('add_bot_admin', { p_conversation: group.id, p_bot: helper })
  expect(error).toBeNull()
  await page.getByRole('button', { name: 'Bot commands' }).waitFor()
})

test('a bot whose answer was lost on the way stands there, with its token or ready for a new one', async () => {
  const page = await openOnline(server, ann, { path: '/bots' })
  async function create(handle: string) {
    await page.getByPlaceholder('For example, Helper').fill('Lost')
    await page.getByPlaceholder('helper_bot').fill(handle)
    await page.getByRole('button', { name: 'Create a bot' }).click()
    await page.getByRole('heading', { name: `@${handle}` }).waitFor()
  }
  // The browser asks again by itself.
  server.fail({ on: 'create-bot', loseAnswer: true, times: 1 })
  // The repeated request has to bring the token of the bot that the first one made, so it is shown
  // as if nothing was lost.
  await create('lost_bot')
  await page.getByText(/^\d+:\w{35}$/).waitFor()

  // Another server doesn't know that it was asked before.
  await page.route('**/create-bot', async route => {
    // The request does reach the server, so the bot exists. Its answer is dropped and the page
    // gets an error in its place.
    await route.fetch()
    await route.fulfill({ status: 400, json: { code: 'BT002', error: 'BT002' } })
  })
  await create('gone_bot')
  // The token went with the lost answer, so the bot's page has to offer a new one.
  await page.getByRole('button', { name: 'Set up bot' }).click()
  await page.getByRole('button', { name: 'Issue a new token' }).waitFor()
  await page.context().close()
})

test('typing in a long chat with a bot’s keyboard draws nothing but the field’s own row', async () => {
  await server.own(async query => {
    // Keeps ordinary triggers and foreign key checks from running for the rows below, until this
    // transaction ends.
    await query('set local session_replication_role = replica')
    // Message n is dated 4000 - n minutes back: the first 3999 minutes ago, the last 1000. They
    // all lie before what is written now, so the keyboard stays at the end of the chat.
    await query(
      `insert into messages (conversation_id, sender_id, body, created_at)
        select $1, $2, 'No. ' || n, app.now() - (4000 - n) * interval '1 minute' from generate_series(1, 3000) n`,
      [chat, ann.id],
    )
  })
  const context = await newPerson({ storage: sessionOf(ann) })
  // Has to be set up on the context before a page opens in it, or the first draws would be missed.
  await countDraws(context)
  const page = await openOnline(server, ann, { path: `/chat/${chat}`, context })
  const field = page.getByRole('main').locator('textarea')
  await field.fill('/keyboard')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Later', exact: true }).waitFor()
  // The first letter turns an empty field into a filled one, which may draw more than later
  // letters do. Its draws are taken away here, before the 102 letters that are measured.
  await field.pressSequentially('a')
  await drawsRest(page)
  await takeDraws(page, 'main')
  await field.pressSequentially('letter by letter '.repeat(6))
  await drawsRest(page)
  expect(await takeDraws(page, 'main')).toEqual({ inside: [], elsewhere: [] })
})

test('a bot’s keyboard stands under the chat however far back its message lies, also beside old ones', async () => {
  const page = await openOnline(server, ann, { path: `/chat/${chat}` })
  // Counts the bot's replies to "/keyboard". The test before this one has left some, so the check
  // below goes by the increase.
  const asked = async () =>
    (await good(ann.db.from('messages').select('id').eq('body', 'Choose an answer'))).length
  const before = await asked()
  // An earlier keyboard has a placeholder of its own.
  await page.getByRole('main').locator('textarea').fill('/keyboard')
  await page.keyboard.press('Enter')
  await expect.poll(asked).toBe(before + 1)
  const later = page.getByRole('button', { name: 'Later', exact: true })
  await later.waitFor()
  await server.limit('bot_messages', 10_000)
  await server.own(async query => {
    await query('set local session_replication_role = replica')
    // Dates the rows from 1 to 300 microseconds after the newest message, so all of them follow
    // the keyboard's message, in order.
    await query(
      `insert into messages (conversation_id, sender_id, body, created_at)
        select $1, $2, 'News ' || n, max(m.created_at) + n * interval '1 microsecond'
        from messages m, generate_series(1, 300) n where m.conversation_id = $1 group by n`,
      [chat, helper],
    )
  })
  // The rows went in behind the page's back, so it has to load the chat anew.
  await page.reload()
  await page
    .getByText(/^News \d+/)
    .first()
    .waitFor()
  await later.waitFor()
  const [old] = await good(ann.db.from('messages').select('id').eq('body', 'News 50'))
  // Opens the chat at a message with 250 newer ones below it. The keyboard has to stand there too,
  // not just at the end.
  await page.goto(`${server.url}/chat/${chat}?focus=${old!.id}`)
  await page.getByText('News 50').waitFor()
  await later.click()
  // One press sends one message, also from among old messages.
  await expect
    .poll(() => good(ann.db.from('messages').select('id').eq('body', 'Later').eq('sender_id', ann.id)))
    .toHaveLength(1)
  await later.waitFor({ state: 'detached' })
  await page.goto(`${server.url}/chat/${chat}`)
  // Once used, the keyboard stays folded behind this button, after a new load as well.
  await page.getByRole('button', { name: 'Show the bot’s buttons' }).waitFor()
  expect(await later.count()).toBe(0)
})
