/*
 * Sends messages of several kinds from Ann's chat while the test server delays, holds or refuses
 * requests, then takes them back, sends them again, reloads or closes the tab, and compares what
 * the database and the pages hold afterwards. The code inside the page works on `window.openChat`,
 * so `reachIntoChat` comes before it in each tab. `sendWanted` has to run before `sendOthers`,
 * which uses the `sendAlbum` and `wanted` it leaves on the window. The tests share one server and
 * one chat.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { ann, chat, server } from './support/ann-and-bob'
import { closePages, newPerson } from './support/app'
import { openOnline, sessionOf } from './support/online'
import { reachIntoChat, writingIn } from './support/open-chat'

declare global {
  interface Window {
    sendAlbum(text: string, after?: Promise<unknown>): Promise<void>
    wanted: Promise<unknown>
  }
}

// The counts below take in the whole `messages` table, so rows left by one test would shift those
// of the next. Pages close before the delete, as an open one could still send something after it.
afterEach(async () => {
  server.heal()
  await closePages()
  await server.own(query => query('delete from messages'))
})

/** Without a live channel, which would bring what was sent before its answer. */
async function open() {
  const context = await newPerson({ storage: sessionOf(ann) })
  // The handler connects to no server, so the page has an open socket on which nothing arrives.
  await context.routeWebSocket(/realtime/, () => {})
  const page = await openOnline(server, ann, { context, path: `/chat/${chat}` })
  await writingIn(page).waitFor()
  await reachIntoChat(page)
  return page
}

/** An album and a text that are wanted; `window.wanted` ends with them. */
const sendWanted = (page: Page) =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 30 })
    canvas.getContext('2d')!.fillRect(0, 0, 40, 30)
    const picture = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg'))
    const { session } = window.openChat.now()
    // Kept on the window because `sendOthers` runs in a separate `evaluate` and cannot reach
    // `picture` otherwise. Each call makes its own object URL.
    window.sendAlbum = (text, after) => {
      const photo = { uri: URL.createObjectURL(picture!), width: 40, height: 30, mime: 'image/jpeg' }
      return session.sendAlbumQuick([photo], text, null, async () => photo, null, after)
    }
    // Stored but not awaited, so `sendWanted` returns while both may still be on their way. The
    // test of what waits depends on this.
    window.wanted = Promise.all([window.sendAlbum('wanted'), session.send('wanted')])
  })

/** One of each kind, after those that are wanted. */
const sendOthers = (page: Page) =>
  page.evaluate(() => {
    const { session } = window.openChat.now()
    const { wanted } = window
    // Read before the first send, this is the index at which the unwanted messages begin: 2 when
    // the wanted album and text are in the list.
    const known = session.messages.length
    const given = (name: string, type: string) => {
      const file = new File(['\0\0\0\x18ftypmp42', name], name, { type })
      return { file, name, size: file.size, mime: type, uri: URL.createObjectURL(file), durationMs: 900 }
    }
    const film = { ...given('film.mp4', 'video/mp4'), width: 4, height: 3 }
    // None of the five is awaited, since their answers may be held for seconds. Film, file and
    // album are handed `wanted`; voice and text are not.
    void session.sendVideo(film, '', null, undefined, wanted)
    void session.sendFile(given('notes.txt', 'text/plain'), null, wanted)
    void window.sendAlbum('', wanted)
    void session.sendVoice(given('voice', 'audio/mp4'))
    void session.send('unwanted')
    return known
  })

/**
 * `slice` makes a copy, so removing does not upset the loop. The result equals `from` only if as
 * many are left as there were before.
 */
const takeBack = (page: Page, from: number) =>
  page.evaluate(async from => {
    const { session } = window.openChat.now()
    for (const { id } of session.messages.slice(from)) await session.remove(id)
    return window.openChat.now().session.messages.length
  }, from)

/**
 * `which` goes into the query as it stands, as one more SQL condition. The wanted album and text
 * both have the body 'wanted' and are left out.
 */
const count = async (which: string) =>
  (
    await server.own(query =>
      query(`select count(*)::int as n from messages where body <> 'wanted' and ${which}`),
    )
  )[0]!.n

/**
 * Patterns of method and path: the first takes in whatever creates a message, the second the
 * upload of files. They can be joined with `|` without brackets.
 */
const making = 'POST /sb/rest/v1/(messages|rpc/send_)'
const loading = 'POST /sb/storage/v1/object/attachments|PUT /v1/uploads'

test('what had arrived when the page was closed is not offered to be sent again', async () => {
  const mine = await open()
  await sendWanted(mine)
  await mine.evaluate(() => window.wanted)
  // Only the answer is held back: the rows are counted two lines on, while the page cannot know
  // yet that they arrived.
  server.fail({ on: making, holdMs: 10_000 })
  await sendOthers(mine)
  await expect.poll(() => count('true')).toBe(5)
  // Until the browser has noted on the disk where they lie.
  await mine.waitForTimeout(1000)
  server.heal()
  await mine.reload()
  await writingIn(mine).waitFor()
  await reachIntoChat(mine)
  const statuses = () =>
    mine.evaluate(() => window.openChat.now().session.messages.map(({ status }) => status))
  // A message that is offered again might show it only after a while, so the list gets time before
  // it is read. Seven are two wanted and five others.
  await mine.waitForTimeout(3000)
  await expect.poll(statuses).toEqual(Array(7).fill('sent'))
})

/** Opens one tab after another. */
async function newBrowser(live: boolean) {
  const context = await newPerson({ storage: sessionOf(ann) })
  if (!live) await context.routeWebSocket(/realtime/, () => {})
  // All tabs come from one context and so share the browser's storage, as tabs of one person do.
  return async () => {
    const page = await openOnline(server, ann, { context, path: `/chat/${chat}` })
    await writingIn(page).waitFor()
    await reachIntoChat(page)
    return page
  }
}

test('what one tab sends again or gives up stands as not sent in no other', async () => {
  const openTab = await newBrowser(true)
  const mine = await openTab()
  server.fail({ on: `${making}|${loading}`, answer: { status: 400, json: { message: 'refused' } } })
  await mine.evaluate(() => {
    const { session } = window.openChat.now()
    for (const name of ['again', 'never']) {
      const file = new File([name], `${name}.txt`, { type: 'text/plain' })
      const given = { file, name: file.name, size: file.size, mime: file.type }
      void session.sendFile({ ...given, uri: URL.createObjectURL(file) })
    }
  })
  const shown = (page: Page) =>
    page.evaluate(() =>
      window.openChat.now().session.messages.map(({ attachment, status }) => `${attachment?.name} ${status}`),
    )
  const unsent = ['again.txt failed', 'never.txt failed']
  await expect.poll(() => shown(mine)).toEqual(unsent)
  // The server has refused both files, so this tab can know of them only from what the browser
  // keeps.
  const other = await openTab()
  await expect.poll(() => shown(other)).toEqual(unsent)
  server.heal()
  await mine.evaluate(async () => {
    const { session } = window.openChat.now()
    const [again, never] = session.messages
    session.discard(never!.id)
    await session.retry(again!.id)
  })
  for (const page of [mine, other]) await expect.poll(() => shown(page)).toEqual(['again.txt sent'])
})

test('what a closed tab has not sent or not taken back is seen to by the one that is left', async () => {
  const openTab = await newBrowser(false)
  // The tabs open in turn, since the second `await` starts after the first has ended.
  const [mine, other] = [await openTab(), await openTab()]
  server.fail({ on: making, holdMs: 30_000, times: 1 })
  await mine.evaluate(() => void window.openChat.now().session.send('Never mind'))
  await expect.poll(() => count('deleted_at is null')).toBe(1)
  // From here on this tab can read but change nothing on the server. The route belongs to the
  // page, not to the context, so the other tab still can.
  await mine.route(/rest|storage|uploads/, route =>
    route.request().method() === 'GET' ? route.continue() : route.abort(),
  )
  await mine.evaluate(() => {
    const { session } = window.openChat.now()
    session.discard(session.messages[0]!.id)
    void session.send('Just a moment')
    const file = new File(['plan'], 'plan.txt', { type: 'text/plain' })
    const given = { file, name: file.name, size: file.size, mime: file.type }
    void session.sendFile({ ...given, uri: URL.createObjectURL(file) })
  })
  // Until both lie in the browser's storage, and whoever comes back is asked again.
  await mine.waitForTimeout(5500)
  await mine.close()
  const shown = () =>
    other.evaluate(() => {
      // Each poll acts as if somebody came back to the tab, which has no live channel to hear
      // from.
      dispatchEvent(new Event('focus'))
      const { messages } = window.openChat.now().session
      return messages.map(({ body, attachment, status }) => `${body || attachment?.name} ${status}`)
    })
  await expect.poll(shown).toEqual(['Just a moment sent', 'plan.txt failed'])
  // The one row left is 'Just a moment': 'Never mind' is marked as deleted by now, and the file
  // was never sent.
  await expect.poll(() => count('deleted_at is null')).toBe(1)
})

test.each([
  ['they wait', 'stays', { on: `${loading}|${making}`, delayMs: 2000 }],
  ['they wait', 'is closed', { on: `${loading}|${making}`, delayMs: 2000 }],
  ['they load', 'stays', { on: loading, delayMs: 2000 }],
  ['they load', 'is closed', { on: loading, delayMs: 2000 }],
  ['their answer is on the way', 'stays', { on: making, holdMs: 10_000 }],
  ['their answer is on the way', 'is closed', { on: making, holdMs: 10_000 }],
])('what is taken back while %s reaches nobody, also when the page %s', async (when, page, fault) => {
  const mine = await open()
  const waits = when === 'they wait'
  // Set before the wanted ones, the fault slows these down and the others wait behind them. In the
  // other cases the wanted ones are through first, and the fault meets only the others.
  if (waits) server.fail(fault)
  await sendWanted(mine)
  if (!waits) await mine.evaluate(() => window.wanted)
  if (!waits) server.fail(fault)
  const known = await sendOthers(mine)
  if (fault.on === making) await expect.poll(() => count('true')).toBe(5)
  else await mine.waitForTimeout(700)
  expect(await takeBack(mine, known)).toBe(known)
  if (page === 'is closed') {
    await mine.reload()
    await writingIn(mine).waitFor()
  }
  // Longer than the delay of 2000 ms, so a request that was not stopped would have left its row by
  // now.
  await mine.waitForTimeout(5000)
  await expect.poll(() => count('deleted_at is null')).toBe(0)
  // What the server didn't have was never there.
  if (fault.on !== making) expect(await count("message_type <> 'text'")).toBe(0)
})
