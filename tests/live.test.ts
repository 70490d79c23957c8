// What another device does shows on the screens that are open as on those opened afterwards.
import type { BrowserContext, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import {
  type RemotePerson,
  type RemoteServer,
  startRemote,
} from '../interface/src/providers/messenger/remote/core/testing'
import { drawPicture } from '../server/picture'
import { closeApp, closePages, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'

/**
 * Taken from the keys of pathsOf, so an act can't name a screen that has no address there.
 */
type Screen = keyof ReturnType<typeof pathsOf>

/** What an act has at hand. It is Ann's screens that are compared, so `ann` is another device of hers. */
type Place = Awaited<ReturnType<typeof settle>>

/**
 * The last part says when the change may be expected: without it, on its own while the screens are
 * open; 'within a minute', after their clocks have been moved on by 60 seconds; 'on return', after
 * the act has happened while the pages were hidden.
 */
type Act = [
  name: string,
  screens: Screen[],
  act: (place: Place) => Promise<unknown>,
  shows?: 'within a minute' | 'on return',
]

const picture = (hue: number) => ({
  uri: 'blob:gone',
  base64: drawPicture(64, 64, hue).toString('base64'),
  mime: 'image/png',
  width: 64,
  height: 64,
})
const poll = { question: 'Lake?', options: ['Yes', 'No'], anonymous: false, multiple: false, correct: null }

const tomorrow = () => new Date(Date.now() + 86_400_000).toISOString()

async function call({ api }: RemotePerson, chat: string, missed: boolean) {
  const id = await api.startCall(chat, false)
  await api.finishCall(id, 5, missed)
}

async function invite({ api }: RemotePerson, guest: RemotePerson, group: string) {
  await guest.api.joinByInvite((await api.primaryInvite(group)).token)
}

async function askToJoin({ ann, dan, group }: Place) {
  await dan.api.joinByInvite(await ann.api.createInvite(group, { needsApproval: true }))
}

/**
 * Votes are positions in the list of options: Ann takes [1], 'No', and Bob takes [0], 'Yes'.
 */
async function vote({ bob, ann, group }: Place) {
  const { id } = await bob.api.createPoll(group, poll)
  await ann.api.votePoll(id, [1])
  await bob.api.votePoll(id, [0])
}

/** What somebody has said whom the reader doesn't know. */
async function forward({ bob, cat, dm }: Place) {
  const told = await cat.api.sendMessage(await cat.api.openDm(bob.id), 'The ice is thin')
  await bob.api.forwardMessage(told, dm)
}

async function deleteForMe({ ann, bob, dm }: Place) {
  const { id } = await bob.api.sendMessage(dm, 'Forget it')
  await ann.api.hideMessages([id])
}

/** Each with the screens that show it besides the list of chats. */
// biome-ignore format: a line each
const acts: Act[] = [
  ['a text', ['dm'], ({ bob, dm }) => bob.api.sendMessage(dm, 'Come to the lake')],
  ['a text of mine', ['dm'], ({ ann, dm }) => ann.api.sendMessage(dm, 'On my way')],
  ['an edit', ['dm'], ({ bob, dm, theirs }) => bob.api.editMessage(theirs(dm), 'Other words')],
  ['a deletion', ['dm'], ({ bob, dm, theirs }) => bob.api.deleteMessage(theirs(dm))],
  ['a reaction', ['dm'], ({ bob, dm, mine }) => bob.api.toggleReaction(mine(dm), '🔥', true)],
  ['a photo', ['dm', 'media', 'person'], ({ bob, dm }) => bob.api.sendPhoto(dm, picture(10))],
  ['a poll with votes, mine among them', ['group'], vote],
  ['a forwarded text', ['dm'], forward],
  ['a sticker', ['dm'], ({ bob, dm }) => bob.api.sendSticker(dm, 'velmi-cloud/facepalm')],
  ['a text deleted for me alone', ['dm'], deleteForMe],
  ['an edited post', ['comments', 'channel'], ({ bob, post }) => bob.api.editMessage(post, 'Hello again')],
  ['a comment', ['comments', 'channel'], ({ bob, post }) => bob.api.sendComment(post, 'Me too')],
  ['a pinned message', ['dm'], ({ bob, dm, theirs }) => bob.api.pinMessage(theirs(dm))],
  ['a muted chat', ['dm'], ({ ann, dm }) => ann.api.setMuted(dm, true)],
  ['a message for later', ['dm'], ({ ann, dm }) => ann.api.scheduleMessage(dm, { body: 'Soon', sendAt: tomorrow() })],
  ['a pinned chat', [], ({ ann, dm }) => ann.api.pinConversation(dm, true)],
  ['an archived chat', [], ({ ann, channel }) => ann.api.archiveConversation(channel, true)],
  ['a folder of chats', [], ({ ann, dm }) => ann.api.saveChatFolder({ title: 'Work', kinds: [], conversationIds: [dm] }), 'within a minute'],
  ['a missed call', ['calls'], ({ bob, dm }) => call(bob, dm, true)],
  ['a call of mine', ['calls'], ({ ann, group }) => call(ann, group, false)],
  ['a new group', [], ({ ann, bob }) => ann.api.createGroup('Ridge', [bob.id])],
  ['its name', ['group', 'about'], ({ ann, group }) => ann.api.updateConversation(group, { title: 'Shore' })],
  ['its description', ['about'], ({ ann, group }) => ann.api.updateConversation(group, { description: 'Cold' })],
  ['its photo', ['group', 'about'], ({ ann, group }) => ann.api.setAvatar(group, picture(40))],
  ['its new member', ['group', 'about', 'members'], ({ ann, cat, group }) => invite(ann, cat, group)],
  ['somebody who asks to join', ['group', 'requests'], askToJoin],
  ['its new admin', ['about', 'members'], ({ ann, bob, group }) => ann.api.setMemberRole(group, bob.id, 'admin')],
  ['a name', ['dm', 'group', 'person', 'members'], ({ bob }) => bob.api.updateProfile({ displayName: 'Zoe Ray' }), 'within a minute'],
  ['my name for somebody', ['dm', 'group', 'person', 'members'], ({ ann, bob }) => ann.api.setContactName(bob.id, 'Uncle Bob'), 'within a minute'],
  ['a face', ['dm', 'group', 'person', 'members'], ({ bob }) => bob.api.setAvatar('me', picture(90)), 'within a minute'],
  ['an orbit', ['dm', 'person'], ({ bob }) => bob.api.updateProfile({ decoration: 'teal' }), 'within a minute'],
  ['my own name', ['settings', 'members'], ({ ann }) => ann.api.updateProfile({ displayName: 'Ann Fox' }), 'on return'],
  ['a blocked person', ['blocked'], ({ ann, cat }) => ann.api.blockPerson(cat.id), 'within a minute'],
]
/**
 * Many acts name the same screen, such as dm, and the Set keeps one of each. The list of chats is
 * added because it is compared after every act.
 */
const screens = [...new Set<Screen>(['chats', ...acts.flatMap(([, shown]) => shown)])]

let server: RemoteServer
beforeAll(async () => {
  server = await startRemote()
  // The tests share this server, and each settle sends 32 old messages besides the first ones.
  await server.limit('messages', 10_000)
})
afterEach(closePages)
afterAll(async () => {
  await closeApp()
  await server.close()
})

/**
 * Numbers the handles, ann_1 and then ann_2, so that each test gets new people on the same server.
 */
let places = 0

/** Four people with a chat of each kind, and messages that are old by the time the screens open. */
async function settle() {
  places += 1
  const [ann, bob, cat, dan] = await Promise.all([
    server.join(`ann_${places}`, 'Ann Lee'),
    server.join(`bob_${places}`, 'Bob Ray'),
    server.join(`cat_${places}`, 'Cat Low'),
    server.join(`dan_${places}`, 'Dan Hay'),
  ])
  const dm = await ann.api.openDm(bob.id)
  const hello = await bob.api.sendMessage(dm, 'Hello')
  const { id: group } = await ann.api.createGroup('Lake', [bob.id])
  await bob.api.forwardMessage(hello, group)
  const channel = await server.makeChannel('News', bob, [ann, cat])
  const old: { person: RemotePerson; chat: string; id: string }[] = []
  // Two chats, two people and eight messages each make 32. They are sent one after another, which
  // keeps their order the same from run to run.
  for (const chat of [dm, group])
    for (const person of [bob, ann])
      for (let n = 1; n < 9; n++) {
        const { id } = await person.api.sendMessage(chat, `${person.me.displayName} no ${n}`)
        old.push({ person, chat, id })
      }
  /** An old message that no other act has. */
  const oneOf = (person: RemotePerson) => (chat: string) => {
    const place = old.findIndex(each => each.person === person && each.chat === chat)
    // Takes the message out of the list, so that a later act can't edit or delete one that another
    // act has used. Eight are there for each person and chat, so a pair may be asked for eight
    // times at most.
    return old.splice(place, 1)[0]!.id
  }
  // Or she would be asked for it at a moment of its own.
  await ann.api.setInviter(bob.me.velmoId)
  const { id: post } = await bob.api.sendMessage(channel, 'Hello world')
  await bob.api.sendComment(post, 'First')
  return { ann, bob, cat, dan, dm, group, channel, post, mine: oneOf(ann), theirs: oneOf(bob) }
}

const pathsOf = ({ dm, group, channel, post, bob }: Place) => ({
  chats: '/chats',
  dm: `/chat/${dm}`,
  group: `/chat/${group}`,
  channel: `/chat/${channel}`,
  comments: `/comments/${post}?conv=${channel}`,
  person: `/person/${bob.id}`,
  media: `/media/${dm}`,
  about: `/about/${group}`,
  members: `/members/${group}`,
  requests: `/requests/${group}`,
  calls: '/calls',
  blocked: '/blocked',
  settings: '/settings',
})

/** Tall, so that no row is left out. */
const SIZE = { width: 420, height: 3000 }

/** Opens these screens, each on a device of its own. */
async function openAll(place: Place, prepare = async (_: BrowserContext) => {}) {
  const open = new Map<Screen, Page>()
  // All at once they would keep each other so long that the first sign-in is given up.
  for (const screen of screens) {
    // A context for each screen keeps their storage apart, as on separate devices, though all are
    // signed in as Ann.
    const context = await newPerson({ ...SIZE, storage: sessionOf(place.ann) })
    // Must come before the page opens, so that the app's timers run on the clock that the tests
    // later move forward.
    await context.clock.install()
    // Also before the page opens, since init scripts and socket routes don't reach back to a page
    // that has already started.
    await prepare(context)
    const page = await openOnline(server, place.ann, { context, path: pathsOf(place)[screen] })
    await page.waitForLoadState('networkidle')
    open.set(screen, page)
  }
  return open
}

/** A browser that knows the app's scripts but nothing else, and tells the server nothing that would stir the others. */
async function freshBrowser({ ann }: Place) {
  const context = await newPerson(SIZE)
  await context.addInitScript(
    entries => {
      // The script runs in every document, frames and about:blank included. Those have no use for
      // the session, and about:blank has no storage to write to.
      if (window !== top || !location.protocol.startsWith('http')) return
      // Cleared at each load and then filled with the session alone, so that nothing kept from the
      // last comparison can stand in for what the server says now.
      localStorage.clear()
      for (const [key, value] of entries) localStorage.setItem(key, value)
      const ask = window.fetch
      window.fetch = (what, how) => {
        const address = what instanceof Request ? what.url : String(what)
        // Opening a chat here would otherwise mark it as read for Ann and change the very screens
        // it is compared with. Such requests get the answer null and never leave the page.
        const tells = /mark_conversation_read|chat_open|chat_closed|presence/.test(address)
        return tells ? Promise.resolve(new Response('null')) : ask(what, how)
      }
    },
    Object.entries(sessionOf(ann)),
  )
  return context.newPage()
}

/** What one reads or hears on a screen, line by line, but for what depends on when it was opened. */
async function look(page: Page): Promise<string[]> {
  const heard = await page.locator('body').ariaSnapshot()
  // The spoken outline doesn't tell which picture is shown, so initials and addresses of images
  // are added. What follows a question mark is dropped: '/a.png?v=2' counts as '/a.png'.
  const drawn = await page.locator('img, [data-initials]').evaluateAll(all =>
    // A picture that is just changing may name none.
    all.map(
      each => each.getAttribute('data-initials') ?? each.getAttribute('src')?.replace(/\?.*/, '') ?? '',
    ),
  )
  // Times, sizes and presence may differ between two openings of the same screen, so they become
  // '…' on both sides: '12:34' and '12:35' are then the same line.
  return [...heard.replaceAll(/\d\d:\d\d|\d+ KB|last seen [^"\n]*|online/g, '…').split('\n'), ...drawn]
    .map(line => line.trim())
    .filter(line => line !== '- text: Unread')
}

/** Works while nobody looks at these pages, for as long as a night. */
async function away(open: Map<Screen, Page>, work: () => Promise<unknown>) {
  const pages = [...open.values()]
  const turn = (page: Page, seen: boolean) =>
    page.evaluate(seen => {
      // Laid over the document's own properties. They have to be configurable, as the second turn
      // defines them once more.
      Object.defineProperties(document, {
        visibilityState: { value: seen ? 'visible' : 'hidden', configurable: true },
        hasFocus: { value: () => seen, configurable: true },
      })
      // The events come after the new values, because a listener that asks for the state must
      // already find the new one.
      document.dispatchEvent(new Event('visibilitychange'))
      dispatchEvent(new Event(seen ? 'focus' : 'blur'))
    }, seen)
  await Promise.all(pages.map(page => turn(page, false)))
  await work()
  // The clocks jump after the work and before the return, so the pages come back to something that
  // happened while they were hidden for hours.
  for (const page of pages) await page.clock.fastForward('08:00:00')
  await Promise.all(pages.map(page => turn(page, true)))
}

/**
 * Compares by content, not by place or number: without(['a', 'a', 'b'], ['b', 'a']) is empty.
 */
const without = (some: string[], others: string[]) => some.filter(line => !others.includes(line))

/** What an open screen still shows otherwise after a while than the same address opened afresh. */
async function difference(live: Page, fresh: Page, address: string) {
  await fresh.goto(address)
  await fresh.waitForLoadState('networkidle')
  const end = Date.now() + 20_000
  for (;;) {
    // Both pages are read anew in each round, since the fresh one may still be filling up as well.
    // They get 20 seconds to agree, after which the lines that differ are returned.
    const [before, after] = [await look(live), await look(fresh)]
    const found = { open: without(before, after), afresh: without(after, before) }
    const same = !found.open.length && !found.afresh.length
    if (same || Date.now() > end) {
      // Leaves the app, so that this browser has no live screen of Ann's open while the next act
      // happens.
      await fresh.goto('about:blank')
      return same ? null : found
    }
    await live.waitForTimeout(200)
  }
}

test('each act shows on open screens as on those opened afterwards', async () => {
  const place = await settle()
  // Five fresh browsers are enough for the list of chats and the four further screens that an act
  // names at most. An act with a fifth screen needs one more here.
  const [open, ...browsers] = await Promise.all([
    openAll(place),
    ...[1, 2, 3, 4, 5].map(() => freshBrowser(place)),
  ])
  // The acts build on one another in the same place, so their order counts: Bob's new name, for
  // one, is compared before Ann gives him hers.
  for (const [name, shown, act, shows] of acts) {
    if (shows === 'on return') await away(open, () => act(place))
    else await act(place)
    // All clocks move, not just those of the compared screens, so that no page falls behind for
    // the acts that follow.
    if (shows === 'within a minute') for (const page of open.values()) await page.clock.fastForward(60_000)
    // The screens of an act are compared at the same time, each against a fresh browser of its
    // own, picked by its position.
    const found = await Promise.all(
      ['chats' as const, ...shown].map(async (screen, n) => {
        const other = await difference(open.get(screen)!, browsers[n]!, server.url + pathsOf(place)[screen])
        return other && { screen, ...other }
      }),
    )
    expect(found.filter(Boolean), name).toEqual([])
  }
}, 480_000)

/**
 * Left to its default, it runs the acts that show without a jump of the clock. A caller that lets
 * hours pass can ask for all of them.
 */
async function actAll(place: Place, which: (shows: Act[3]) => boolean = shows => !shows) {
  for (const [, , act, shows] of acts) if (which(shows)) await act(place)
}

async function compareAfterAll(place: Place, open: Map<Screen, Page>) {
  // One browser is enough, because the screens are compared one after another.
  const fresh = await freshBrowser(place)
  for (const [screen, page] of open)
    expect(await difference(page, fresh, server.url + pathsOf(place)[screen]), screen).toBeNull()
}

test('so it does after the line was cut', async () => {
  const place = await settle()
  const open = await openAll(place)
  // So that nothing of a screen is still loading.
  await [...open.values()][0]!.waitForTimeout(2000)
  // Offline comes before the cut, or the pages could connect again at once and hear of the acts as
  // they happen.
  for (const page of open.values()) await page.context().setOffline(true)
  server.cutSockets()
  await actAll(place)
  for (const page of open.values()) await page.context().setOffline(false)
  await compareAfterAll(place, open)
})

test('so it does after a night in the background', async () => {
  const place = await settle()
  const open = await openAll(place)
  // All acts can be used here, also those that take a minute or a return to show, because eight
  // hours and the return follow them.
  await away(open, async () => {
    server.cutSockets()
    await actAll(place, () => true)
  })
  await compareAfterAll(place, open)
})

test('so it does when the live channel joins late', async () => {
  const place = await settle()
  // The promise runs its function at once, so join is the real resolve before anything can call
  // it. The empty one satisfies the type until then.
  let join = () => {}
  const joined = new Promise<void>(resolve => {
    join = resolve
  })
  const open = await openAll(place, async context => {
    // The stand-in for sockets needs what `newPerson` takes away.
    await context.addInitScript(() => {
      URL.parse = address => new URL(address)
    })
    await context.routeWebSocket(/.*/, socket => {
      const onward = socket.connectToServer()
      // Holds back what the page sends, its request to join included, until join is called. All
      // held messages wait for the same promise, so they go on in the order they were sent.
      socket.onMessage(async message => {
        await joined
        onward.send(message)
      })
    })
  })
  // The acts are done before the channel is joined, so the screens have to catch up on what they
  // missed rather than hear of it live.
  await actAll(place)
  join()
  await compareAfterAll(place, open)
})
