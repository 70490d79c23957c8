/*
 * Plays games through the api of several people on one test server, from the first move to the
 * ways a game can end. Each move names the version it builds on, and a move that is accepted
 * raises it by one. The tests share Ann, Bob and their chat, but each starts games of its own.
 */
import { expect, it } from 'vitest'
import { chessInitial } from '@/lib/games/chess'
import { durakActor, durakBot } from '@/lib/games/durak'
import type { Card, DurakPublic, DurakState, Seat } from '@/lib/games/records'
import { tttInitial, tttMove, tttResult } from '@/lib/games/ttt'
import type { GameSession } from '@/lib/messenger/areas/games'
import { good, until, word } from '../../../../../server/testing'
import { listening, type RemotePerson, twoPeople } from './core/testing'

const here = twoPeople()
/**
 * Null for a success, otherwise the code or, without one, the message. Refusals thus become plain
 * values that can be compared and sorted.
 */
const codeOf = (work: Promise<unknown>) =>
  work.then(
    () => null,
    error => error.code ?? error.message,
  )

it('is played by two, move by move', async () => {
  const { ann, bob, chat } = here
  const id = await ann.api.startGame(chat, 'ttt', tttInitial())
  expect(await bob.api.getGame(id)).toMatchObject({
    status: 'waiting',
    names: ['Ann Lee', null],
    players: [ann.id, null],
    mySeat: null,
  })
  // Nobody has taken the second seat yet, so even a proper first move is refused, and so is the
  // starter who tries to sit down twice.
  expect(await codeOf(ann.api.moveGame(id, 0, tttMove(tttInitial(), 0), null))).toBe('VE052')
  expect(await codeOf(ann.api.joinGame(id, 'ttt'))).toBe('VE052')

  const heard: GameSession[] = []
  const stop = ann.api.watchGame(id, game => heard.push(game))
  // Bob may join only when Ann's channel stands, or the change could pass before she hears
  // anything.
  await listening(ann)
  await bob.api.joinGame(id, 'ttt')
  await until(() => heard.at(-1)?.status === 'active')
  expect(heard.at(-1)).toMatchObject({ names: ['Ann Lee', 'Bob Ray'], mySeat: 0, version: 1, turn: 0 })

  let state = tttInitial()
  // Ann takes cells 0, 1 and 2, Bob 3 and 4, so the fifth move completes her row. Joining made
  // version 1, so move `at` builds on version `at + 1`, and the game ends at 6.
  for (const [at, cell] of [0, 3, 1, 4, 2].entries()) {
    const [mover, rival] = at % 2 ? [bob, ann] : [ann, bob]
    state = tttMove(state, cell)
    expect(await codeOf(rival.api.moveGame(id, at + 1, state, null))).toBe('VE051')
    await mover.api.moveGame(id, at + 1, state, tttResult(state))
    // The same move sent twice must not count twice. After the fifth one the game is over as well,
    // so either code will do.
    expect(await codeOf(mover.api.moveGame(id, at + 1, state, null))).toMatch(/VE05[12]/)
  }
  await until(() => heard.at(-1)?.version === 6)
  expect(heard.at(-1)).toMatchObject({ status: 'finished', result: 'a', endedBy: 'rules', turn: null, state })
  stop()
})

it('deals durak so that nobody sees another’s card', async () => {
  const { server, ann, bob, chat } = here
  const id = await ann.api.startGame(chat, 'durak')
  // Nothing is dealt before the second player joins: the hand is empty, and -1 is below every
  // version of a game.
  expect(await bob.api.durakHand(id)).toEqual({ cards: [], version: -1 })
  await bob.api.joinGame(id, 'durak')
  expect(await ann.api.getGame(id)).toMatchObject({
    status: 'active',
    version: 1,
    mySeat: 0,
    players: [ann.id, bob.id],
  })
  const players = [ann, bob]
  const heard: GameSession[] = []
  const stop = bob.api.watchGame(id, game => heard.push(game))
  await listening(bob)

  /** The whole deal, which only the server has, and what each player can get to see. */
  const dealt = async (): Promise<DurakState> =>
    (await server.own(query => query('select deal from app.deals where game_id = $1', [id])))[0]!.deal
  // Finds cards anywhere in an answer, whatever field they hide in: a rank and a suit in quotes,
  // such as "Ts". The quotes are only looked at and not part of the match.
  const cardsIn = (said: unknown) => JSON.stringify(said).match(/(?<=")[6789TJQKA][scdh](?=")/g) ?? []
  async function look(person: RemotePerson, seat: Seat, deal: DurakState) {
    const hand = await person.api.durakHand(id)
    const game = (await person.api.getGame(id))!
    expect(hand).toEqual({ cards: deal.hands[seat], version: game.version })
    // Hidden from this seat are the rival's hand and the deck without its last card. The trump is
    // known to both, also when the rival holds it.
    const hidden = new Set<Card>([...deal.deck.slice(0, -1), ...deal.hands[1 - seat]!])
    hidden.delete(deal.trump)
    // Asks the table itself and without a filter, so a row that the server gives away is noticed
    // even if the api would never ask for it.
    const rows = await good(person.db.from('game_hands').select('*'))
    // What Bob heard last counts only at the current version: a card that lay open in an older
    // state may be in a hand by now.
    const seen = cardsIn([
      hand,
      game,
      rows.filter(row => row.game_id === id),
      heard.at(-1)?.version === game.version && heard.at(-1),
    ])
    expect(seen.filter(card => hidden.has(card))).toEqual([])
    return game
  }

  let game: GameSession
  for (;;) {
    const deal = await dealt()
    for (const seat of [1, 0] as const) game = await look(players[seat]!, seat, deal)
    if (game!.status === 'finished') break
    const seat = durakActor(game!.state as DurakPublic)
    const action = durakBot(deal, seat)
    // The wrong player tries first, with the current version, so only the turn can be the reason.
    // The refusal leaves the version as it was for the real action below.
    expect(await codeOf(players[1 - seat]!.api.durakAct(id, game!.version, { type: 'take' }))).toBe('VE051')
    const answer = await players[seat]!.api.durakAct(id, game!.version, action)
    expect(answer.version).toBe(game!.version + 1)
    // The deal is read again, because the action may have changed the hand.
    expect(answer.hand).toEqual((await dealt()).hands[seat])
  }
  expect(game!).toMatchObject({ endedBy: 'rules', turn: null })
  // The shuffle decides who wins, so the result is compared with the one in the state and not with
  // a fixed value.
  expect(game!.result).toBe((game!.state as DurakPublic).result)
  await until(() => heard.at(-1)?.status === 'finished')
  stop()
})

it('lets one of two have the seat, and the other watch', async () => {
  const { server, ann, bob } = here
  const eve = await server.join('evelyn', 'Eve')
  const { id: room } = await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))
  // Puts both into the group directly in the database; `unnest` makes one row of each id.
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) select $1, unnest($2::uuid[])', [
      room,
      [bob.id, eve.id],
    ]),
  )
  for (const kind of ['durak', 'chess'] as const) {
    const id = await ann.api.startGame(room, kind, kind === 'chess' ? chessInitial() : undefined)
    const said = await Promise.all([bob, eve].map(({ api }) => codeOf(api.joinGame(id, kind))))
    // Either of them may be first. Sorting compares as strings, where "VE052" comes before "null",
    // so the order is the same whoever wins the seat.
    expect(said.sort()).toEqual(['VE052', null])
    const seats = await Promise.all([bob, eve].map(async ({ api }) => (await api.getGame(id))!.mySeat))
    expect(seats.sort()).toEqual([1, null])
  }
})

it('refuses strangers, channels, and states that are too large', async () => {
  const { server, ann, bob, chat } = here
  const news = await server.makeChannel('News', ann)
  const mallory = await server.join('mallory')
  expect(await codeOf(ann.api.startGame(news, 'chess', chessInitial()))).toBe('VE050')
  expect(await codeOf(mallory.api.startGame(chat, 'durak'))).toBe('VE050')
  const id = await ann.api.startGame(chat, 'chess', chessInitial())
  expect(await mallory.api.getGame(id)).toBeNull()
  expect(await codeOf(mallory.api.joinGame(id, 'chess'))).toBe('VE052')
  expect(await codeOf(mallory.api.resignGame(id))).toBe('VE052')
  await bob.api.joinGame(id, 'chess')
  // The version is the right one after Bob has joined, and the rest of the state is a proper
  // opening: its size is what remains to be refused.
  const large = { ...chessInitial(), fen: 'x'.repeat(5000) }
  expect(
    await word(ann.db.rpc('game_move', { p_id: id, p_version: 1, p_state: large, p_result: null })),
  ).toBe('bad_state')
  await server.limit('games', 0)
  expect(await codeOf(ann.api.startGame(chat, 'durak'))).toBe('VE053')
  // The server is shared with the next test, which starts games again.
  await server.limit('games', 50)
})

it('ends when somebody gives up, leaves the chat or deletes their account', async () => {
  const { server, ann, chat, bob } = here
  // A game given up while it still waits has no rival who could win, so it ends without a result.
  const waiting = await ann.api.startGame(chat, 'durak')
  await ann.api.resignGame(waiting)
  expect(await ann.api.getGame(waiting)).toMatchObject({ status: 'finished', result: null, endedBy: null })

  // A person of his own, since his account is deleted below and the other tests need Ann and Bob.
  // He started the game and has the first seat, so the win goes to "b", Ann.
  const carl = await server.join('carl1')
  const dm = await good(ann.db.rpc('open_dm', { p_other: carl.id }))
  const left = await carl.api.startGame(dm, 'chess', chessInitial())
  await ann.api.joinGame(left, 'chess')
  await server.own(query => query('select app.delete_account($1)', [carl.id]))
  expect(await ann.api.getGame(left)).toMatchObject({ status: 'finished', result: 'b', endedBy: 'resign' })

  const { id: room } = await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) values ($1, $2)', [room, bob.id]),
  )
  // One game is joined and the other still waits. Bob's removal must end both, but only the joined
  // one has a winner.
  const [running, offered] = [await bob.api.startGame(room, 'durak'), await bob.api.startGame(room, 'durak')]
  await ann.api.joinGame(running, 'durak')
  await good(ann.db.rpc('remove_member', { p_conversation: room, p_user: bob.id }))
  expect(await ann.api.getGame(running)).toMatchObject({ status: 'finished', result: 'b', endedBy: 'resign' })
  expect(await ann.api.getGame(offered)).toMatchObject({ status: 'finished', result: null })

  const given = await ann.api.startGame(chat, 'durak')
  await bob.api.joinGame(given, 'durak')
  await bob.api.resignGame(given)
  const game = await ann.api.getGame(given)
  expect(game).toMatchObject({ status: 'finished', result: 'a', endedBy: 'resign', turn: null })
  // Giving up raises the version without a card being played, and the hand has to follow it.
  expect((await ann.api.durakHand(given)).version).toBe(game!.version)
})
