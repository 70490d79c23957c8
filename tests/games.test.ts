/*
 * Plays games through the buttons of real pages, with two people or one, and compares what the
 * pages show with what the database holds. For moves the tests ask the game's own bot, or follow a
 * fixed line, then wait until the stored game has changed before they read it again. The server,
 * the two people and their chat are shared by the tests, so messages and game cards pile up there
 * and many locators take the first or last match. Pages are closed after each test.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { checkersBot } from '../interface/src/lib/games/checkers'
import { durakActor, durakBot } from '../interface/src/lib/games/durak'
import { fourBot } from '../interface/src/lib/games/four'
import { initialState } from '../interface/src/lib/games/initial'
import type { DurakState } from '../interface/src/lib/games/records'
import { tttBot } from '../interface/src/lib/games/ttt'
import type { SessionGame } from '../interface/src/lib/messenger/areas/games'
import type { Row } from '../server/database'
import { good, type Somebody } from '../server/testing'
import { ann, bob, chat, server } from './support/ann-and-bob'
import { closePages, newPerson, openApp } from './support/app'
import { openOnline, sessionOf as storageOf } from './support/online'
import { writingIn } from './support/open-chat'

afterEach(closePages)

async function open(person: Somebody, path = `/chat/${chat}`) {
  const page = await openOnline(server, person, { path })
  return page
}

/**
 * Expects the row to exist: for an unknown id the result is undefined, and the first field read
 * from it throws.
 */
const read = async (sql: string, id: string): Promise<Row> =>
  (await server.own(query => query(sql, [id])))[0]!
const sessionOf = (id: string) => read('select * from game_sessions where id = $1', id)
const dealOf = async (id: string): Promise<DurakState> =>
  (await read('select deal from app.deals where game_id = $1', id)).deal

/** The game's own screen; the chat beneath stays in the page. */
const table = (page: Page) => page.locator('section[data-route="g/[game]"]')

/**
 * Works only on a page whose address carries the game's id.
 */
const idIn = (page: Page) => new URL(page.url()).searchParams.get('id')!

/** Ann invites in the chat, Bob joins from his card there. */
async function begin(mine: Page, theirs: Page, name: string) {
  // The order matters: Bob's card exists only after Ann has started the game, and his is the last
  // one since older games may stand above it. Both pages must show Resign before a move is made,
  // and the id is then read from Ann's address.
  await mine.getByRole('button', { name: 'Attach' }).click()
  await mine.getByRole('tab', { name: 'Games' }).click()
  await mine.getByRole('button', { name }).click()
  await table(mine).getByText('Waiting for an opponent').first().waitFor()
  await theirs.getByRole('button', { name: 'Join the game' }).last().click()
  await table(theirs).getByRole('button', { name: 'Join the game' }).click()
  await mine.getByRole('button', { name: 'Resign' }).waitFor()
  await theirs.getByRole('button', { name: 'Resign' }).waitFor()
  return idIn(mine)
}

/**
 * Disabled buttons do not match, so a click waits until the move is allowed on that page.
 */
const named = (page: Page, name: RegExp | string) =>
  table(page).getByRole('button', { name, disabled: false })
/**
 * Squares are counted from the top left: 0 is a8 and 63 is h1. For 52 the column is 52 % 8 = 4, an
 * e, and the row 8 - 6 = 2, which gives e2.
 */
const squareName = (at: number) => 'abcdefgh'[at % 8]! + (8 - Math.floor(at / 8))

/** What is pressed for the next move of each game, one after the other. */
const presses: Record<string, (state: Row, moves: number) => RegExp[]> = {
  'Tic-tac-toe': state => [new RegExp(`^${tttBot(state as never)! + 1}`)],
  'Four in a row': state => [new RegExp(`^${fourBot(state as never)! + 1}`)],
  // A path lists squares in order and each is pressed in turn, so a capture over several squares
  // is still one move.
  Checkers: state => checkersBot(state as never).path.map(at => new RegExp(`^${squareName(at)}`)),
  Chess: (_, moves) =>
    ['f2 f3', 'e7 e5', 'g2 g4', 'd8 h4'][moves]!.split(' ').map(name => new RegExp(`^${name}`)),
}

/** Every piece with its place, as it is read out. */
const position = (page: Page) =>
  table(page).evaluate(screen =>
    [...screen.querySelectorAll('[aria-label]')]
      .map(each => each.getAttribute('aria-label')!)
      .filter(label => /^([a-h][1-8]|\d) *[^ ]/.test(label))
      .sort()
      .join(),
  )

// The loop has no limit of its own and ends when the stored status says finished. Chess has
// exactly four half moves written down, the last of which mates, so a game that went on would fail
// at the fifth.
test.each(Object.keys(presses))('two people play %s to its end', async name => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  const id = await begin(mine, theirs, name)
  for (let moves = 0; ; moves++) {
    const { state, turn, status } = await sessionOf(id)
    if (status === 'finished') break
    // Ann started the game and has seat 0.
    const mover = turn === 0 ? mine : theirs
    await table(mover).getByText('Your move').waitFor()
    for (const press of presses[name]!(state, moves)) await named(mover, press).first().click()
    // A game that was just joined is at version 1, so the first move, with moves at 0, makes it 2.
    // Without this wait the next pass could read the old state and press the same move again.
    await expect.poll(async () => (await sessionOf(id)).version).toBe(moves + 2)
    // Labels are sorted before they are compared, so a board drawn the other way round for one
    // player still counts as equal. Empty squares are left out.
    await expect.poll(async () => (await position(mine)) === (await position(theirs))).toBe(true)
  }
  await Promise.all(
    [mine, theirs].map(page => table(page).getByRole('button', { name: 'Play again' }).waitFor()),
  )
  expect([...mine.errors, ...theirs.errors]).toEqual([])
})

test('what a chat offers to attach comes with the chat, however early one asks', async () => {
  const context = await newPerson({ storage: storageOf(ann) })
  // A promise runs its function at once, so answer is the real release before anything can call
  // it.
  let answer = () => {}
  const asked = new Promise<void>(done => {
    answer = done
  })
  await context.route('**/conversations?*', async route => {
    await asked
    await route.continue()
  })
  // The context is made beforehand and passed in, so that the route is in place before the page
  // asks for its chats.
  const page = await openOnline(server, ann, { path: `/chat/${chat}`, context })
  await page.getByRole('button', { name: 'Attach' }).click()
  await page.getByRole('tab', { name: 'File' }).waitFor()
  const games = page.getByRole('tab', { name: 'Games' })
  // The File tab is already there, so the panel is open and only the games are missing while the
  // answer is held back.
  expect(await games.count()).toBe(0)
  answer()
  await games.click()
  await page.getByRole('button', { name: 'Checkers' }).first().waitFor()
})

test('two people play durak, and neither page ever hears of a hidden card', async () => {
  const [mine, theirs] = await Promise.all([open(ann), open(bob)])
  const heard: string[] = []
  // Every answer to Bob's page is kept as text. A body that cannot be read, as may happen around
  // the reload, is passed over.
  theirs.on(
    'response',
    answer =>
      void answer.text().then(
        text => heard.push(text),
        () => {},
      ),
  )
  theirs.on('websocket', socket => socket.on('framereceived', ({ payload }) => heard.push(String(payload))))
  // Only a socket of now is listened to.
  await theirs.reload()
  const id = await begin(mine, theirs, 'Durak')
  // The rank comes first and the suit second: Th becomes 10♥ and 9s becomes 9♠.
  const label = (card: string) => `${card[0] === 'T' ? 10 : card[0]}${'♠♣♦♥'['scdh'.indexOf(card[1]!)]}`

  /** What Bob may know: his own hand, the open trump, and whatever has lain on the table. */
  const known = new Set<string>()
  // Seat 1 is Bob's, as he joined. A card on the table that is not yet beaten has no d, hence the
  // test for an empty value.
  const learn = ({ trump, hands, table }: DurakState) => {
    for (const card of [trump, ...hands[1], ...table.flatMap(({ a, d }) => [a, d])]) if (card) known.add(card)
  }
  let told = 0
  // There is no step in the loop's head, since the body reads the next deal once the move has
  // arrived.
  for (let deal = await dealOf(id); !deal.result; ) {
    const seat = durakActor(deal)
    const page = seat === 0 ? mine : theirs
    const action = durakBot(deal, seat)
    if ('card' in action) {
      const card = named(page, label(action.card))
      await card.click()
      // It could cover another card as well, and waits for a choice.
      if (action.type === 'defend' && (await card.and(page.locator('[aria-pressed=true]')).count()))
        await named(page, label(deal.table[action.index]!.a)).click()
    } else await named(page, action.type === 'take' ? 'Take' : /^(Done|Take them)$/).click()
    // The move has landed when the stored deal differs from this text. Asking the bot sooner could
    // give the same card again.
    const before = JSON.stringify(deal)
    await expect.poll(async () => JSON.stringify(await dealOf(id))).not.toBe(before)
    // Learning from the deal before and after the move covers cards on a table that was just
    // cleared as well as those just drawn.
    learn(deal)
    deal = await dealOf(id)
    learn(deal)
    // Emptying the list each time checks a message against what Bob may know at that point, not at
    // the end of the game. The pattern takes quoted cards, also where JSON sits inside JSON and
    // its quotes are escaped.
    const cards =
      heard
        .splice(0)
        .join()
        .match(/(?<=")[6789TJQKA][scdh](?=\\?")/g) ?? []
    expect(cards.filter(card => !known.has(card))).toEqual([])
    told += cards.length
  }
  // A listener that heard nothing would pass every check above, so a good number of cards must
  // have come through.
  expect(told).toBeGreaterThan(100)
  await Promise.all(
    [mine, theirs].map(page => table(page).getByRole('button', { name: 'Play again' }).waitFor()),
  )
})

test('a page whose live line stays cut follows by asking', async () => {
  const id = await good(
    ann.db.rpc('start_game', { p_conversation: chat, p_kind: 'ttt', p_state: initialState('ttt') }),
  )
  await bob.db.rpc('join_game', { p_id: id })
  const page = await open(bob, '/chats')
  // This applies only to sockets opened from now on, so the game's page is loaded after it. Each
  // one is closed at once.
  await page.routeWebSocket(/.*/, socket => void socket.close())
  await page.goto(`${server.url}/g/ttt?id=${id}`)
  await page.getByText('Ann Lee is thinking').waitFor()
  // Ann's mark, 0 for her seat, goes into the first cell and the turn passes to seat 1. With no
  // socket, Bob's page can learn of it only by a request.
  const state = { cells: [0, ...Array(8).fill(null)], turn: 1, last: 0 }
  await good(ann.db.rpc('game_move', { p_id: id, p_version: 1, p_state: state, p_result: null }).select())
  await page.getByText('Your move').waitFor()
})

test('what is said while the chat sheet is closed stays unread until it is opened', async () => {
  const given = { p_conversation: chat, p_kind: 'ttt', p_state: initialState('ttt') }
  const id = await good(ann.db.rpc('start_game', given))
  const page = await openOnline(server, bob, { path: `/g/ttt?id=${id}`, width: 420, height: 800 })
  const openChat = page.getByRole('button', { name: 'Open chat' })
  await openChat.waitFor()
  const say = (body: string) =>
    good(ann.db.from('messages').insert({ conversation_id: chat, body }).select('id'))
  const unread = async () =>
    (await good(bob.db.rpc('list_conversations'))).find((row: Row) => row.id === chat)!.unread
  const before = await unread()
  // Each try sends another message, because the page may not be listening yet when the first one
  // goes out. So unread may rise by more than one, and the text is looked up with first.
  await expect
    .poll(async () => {
      await say('Psst')
      return openChat.filter({ hasText: /\d/ }).count()
    })
    .toBe(1)
  expect(await unread()).toBeGreaterThan(before)
  await openChat.first().click()
  await page.getByRole('log').getByText('Psst').first().waitFor()
  await expect.poll(unread).toBe(0)
  await table(page).or(page.getByRole('dialog')).getByPlaceholder('Message').last().fill('Your tur')
  // Widening the window moves the chat from its sheet to the side of the board, and the unfinished
  // words have to move along.
  await page.setViewportSize({ width: 1180, height: 820 })
  await page
    .getByRole('complementary')
    .getByPlaceholder('Message')
    .and(page.locator('[value="Your tur"]'))
    .waitFor()
})

test('no message about a game makes a chat unusable', async () => {
  // Written straight into the table, so the state can be one that no page would ever have sent.
  const game = async (kind: SessionGame, state: unknown) => {
    const sql = `insert into game_sessions (conversation_id, kind, player_a, player_b, state, status)
      values ($1, $2, $3, $4, $5, 'active') returning id`
    const values = [chat, kind, ann.id, bob.id, JSON.stringify(state)]
    return (await server.own(query => query(sql, values)))[0]!.id as string
  }
  // In order: an address whose game is of another kind, a state with nothing in it, a chess board
  // with no pieces and therefore no kings, and a list of 10,000 entries where an object belongs.
  const links = [
    `ttt?id=${await game('chess', initialState('chess'))}`,
    `checkers?id=${await game('checkers', {})}`,
    `chess?id=${await game('chess', { fen: '8/8/8/8/8/8/8/8 w - - 0 1', turn: 0 })}`,
    `four?id=${await game('four', Array(10_000).fill(1))}`,
  ]
  for (const link of links) {
    const body = `https://app.velmo.example/g/${link}`
    await good(ann.db.from('messages').insert({ conversation_id: chat, body }).select('id'))
  }
  const page = await open(bob)
  await expect.poll(() => page.getByText(/^Game not found/).count()).toBeGreaterThan(1)
  await page.mouse.move(600, 400)
  // The wheel acts on what lies under the mouse, which was moved over the messages first. A card
  // whose top is above 0 shows that the list still scrolls.
  await page.mouse.wheel(0, -600)
  const first = page.getByText('Tic-tac-toe').first()
  await expect.poll(() => first.evaluate(card => card.getBoundingClientRect().top)).toBeGreaterThan(0)
  await writingIn(page).fill('Still here')
  await page.keyboard.press('Enter')
  await page.getByText('Still here').first().waitFor()
  expect(page.errors).toEqual([])
})

test('a game is played by keyboard alone, which stays on the board while the other one thinks', async () => {
  const page = await openApp({ path: '/g?chat=c-aigerim' })
  await page.getByRole('button', { name: 'Chess' }).focus()
  await page.keyboard.press('Enter')
  await table(page).getByText('Your move').waitFor()
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')
  // Nine presses at most, so a board that cannot be reached fails the next check instead of
  // looping forever.
  for (let tabs = 0; tabs < 9 && !/^[a-h][1-8]/.test(await focused()); tabs++) await press('Tab')
  expect(await focused()).toBe('a8 ♜')
  // From a8 six steps down lead to a2 and one to the right to b2. Enter picks the pawn up, two
  // steps up reach b4, and Enter puts it down.
  await press(...Array(6).fill('ArrowDown'), 'ArrowRight', 'Enter', 'ArrowUp', 'ArrowUp', 'Enter')
  await table(page).getByText('is thinking').waitFor()
  await table(page).getByText('Your move').waitFor()
  expect(await focused()).toBe('b4 ♙')
  // Continues from b4 without another Tab: down to b2, right to c2, then the pawn goes one step up
  // to c3. It works only if the focus stayed on the board.
  await press('ArrowDown', 'ArrowDown', 'ArrowRight', 'Enter', 'ArrowUp', 'Enter')
  await table(page).getByText('is thinking').waitFor()
  expect(page.errors).toEqual([])
})

test('a score of heart pong goes to the chat by keyboard, and no new game takes it away', async () => {
  const page = await openApp({ path: '/g/pong?chat=c-aigerim&s=0' })
  await page.getByText('Beat 0').waitFor()
  await page.keyboard.press('Enter')
  const heart = table(page).locator('[data-phase=play]')
  const follow = async () => {
    const box = await heart.boundingBox()
    await page.mouse.move(box!.x + box!.width / 2 + 12, 500)
    return table(page).locator('[class*=points]').innerText()
  }
  // The polling is the player: each try moves the mouse beneath the heart and reads the points,
  // every 5 ms until there are 3.
  await expect.poll(follow, { interval: 5, timeout: 40_000 }).toBe('3')
  // With the mouse left at the edge nobody follows the heart any more, and the round ends.
  await page.mouse.move(0, 500)
  const send = page.getByRole('button', { name: 'Send to chat' })
  await send.waitFor()
  // Enter also starts a round, as above, so the button must have the focus before the key is
  // pressed.
  for (let tabs = 0; tabs < 9 && !(await send.evaluate(it => it === document.activeElement)); tabs++)
    await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await send.waitFor({ state: 'detached' })
  await page.goto(new URL('/chat/c-aigerim', page.url()).href)
  await page.getByText('Your score').waitFor()
})
