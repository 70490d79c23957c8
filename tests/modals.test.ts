/*
 * Opens the modals that can lie over a chat, one by one from a table, and puts each through the
 * same trial: a file dropped and pasted, the app hidden and locked, a call taken, and three ways
 * of leaving. After each part the address, the draft and the number of messages must be what they
 * were. The rows share one page and one chat, so every row starts by closing what the last one
 * left. A final test compares the table with the source tree, so that a new modal cannot be left
 * out unnoticed.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { config } from '@/lib/config'
import {
  type RemotePerson,
  type RemoteServer,
  startRemote,
} from '../interface/src/providers/messenger/remote/core/testing'
import { drawPicture } from '../server/picture'
import { good } from '../server/testing'
import { closeApp, newPerson } from './support/app'
import { heardAt, listenTo } from './support/heard'
import { lockedBy } from './support/locked-by'
import { openOnline, sessionOf } from './support/online'
import { writingIn } from './support/open-chat'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let chat: string
let page: Page
// The chat is filled before the page opens, and the lock is undone before the first click, since
// it lies over everything.
beforeAll(async () => {
  server = await startRemote()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  // Each row of the table takes a call of its own, so the limit is raised well above the number of
  // rows.
  await server.limit('calls', 1000)
  chat = await ann.api.openDm(bob.id)
  await fill()
  // The session and the lock go into the storage before the first load, so the page starts signed
  // in and locked by the code that `unlock` types.
  const storage = { ...sessionOf(ann), ...lockedBy('1234', 0) }
  const context = await newPerson({ storage, height: 1500 })
  // Granted in advance: a permission prompt belongs to the browser and could not be answered from
  // the page.
  await context.grantPermissions(['microphone', 'camera', 'geolocation'])
  await context.setGeolocation({ latitude: 43.25, longitude: 76.9, accuracy: 5 })
  await listenTo(context)
  // The player's frame gets an empty answer, so the test does not depend on the network.
  await context.route(`https://www.${config.videoHost}/**`, route => route.fulfill({ body: '' }))
  page = await openOnline(server, ann, { context, path: '/chats' })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await unlock()
  // Back leads somewhere.
  await page.getByRole('region', { name: 'Chats' }).getByText('Bob Ray').click()
  await writingIn(page).waitFor()
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

const fileOf = (path: string, name: string, mime: string) => {
  const file = new File([readFileSync(path)], name, { type: mime })
  return { uri: 'blob:gone', mime, name, size: file.size, file }
}

/** What somebody can press in the chat. */
async function fill() {
  // The rows rely on what is sent here and on its order. The song comes first, because its article
  // is the one that is started; the film is found as the last Play button; the words at the end
  // are where `menu` clicks.
  const { api } = bob
  const base64 = drawPicture(64, 48, 200).toString('base64')
  await api.sendFile(chat, fileOf('server/samples/song.mp3', 'Train.mp3', 'audio/mpeg'))
  const sides = { width: 480, height: 480, durationMs: 18_000 }
  await api.sendVideo(chat, { ...fileOf('server/samples/note.mp4', 'walk.mp4', 'video/mp4'), ...sides }, '')
  await api.sendPhoto(chat, { uri: 'blob:gone', base64, mime: 'image/png', width: 64, height: 48 })
  await api.sendSticker(chat, 'velmi-cloud/facepalm')
  await api.sendMessage(chat, `https://www.${config.videoHost}/watch?v=abcdefghijk`)
  await api.sendMessage(chat, 'Tea or coffee?')
}

async function unlock() {
  const lock = page.getByRole('dialog', { name: 'Velmo is locked' })
  await lock.waitFor()
  await page.keyboard.type('1234')
  // Waits until the lock has left the document, as `front` would otherwise count it among the open
  // dialogs.
  await lock.waitFor({ state: 'detached' })
}

/**
 * `exact` matters for names given as strings: "Send" must not match "Send later". For a regular
 * expression it has no effect.
 */
const button = (name: string | RegExp, place: Page | Locator = page) =>
  place.getByRole('button', { name, exact: true })
const main = () => page.getByRole('main')
/**
 * A dialog under another one is inert and is not counted, so this finds the one that can be used
 * now.
 */
const front = () => page.locator('dialog[open]:not([inert])')

/**
 * With an empty item the menu is left open, for rows that press something else in it.
 */
async function menu(item: string, words = 'Tea or coffee?') {
  await main().locator('article').getByText(words).click({ button: 'right' })
  if (item) await page.getByRole('menuitem', { name: item, exact: true }).click()
}
async function header(item: string) {
  await button('More', main()).click()
  await page.getByRole('menuitem', { name: item }).click()
}
async function attach(tab?: string) {
  await button('Attach', main()).click()
  if (tab) await page.getByRole('tab', { name: tab }).click()
}
async function panel(tab: string) {
  // The panel may still be open from an earlier step. Its button is pressed if the tab is not
  // there, since a second press could close it again.
  if (!(await page.getByRole('tab', { name: tab, exact: true }).count()))
    await button('Stickers', main()).last().click()
  await page.getByRole('tab', { name: tab, exact: true }).click()
}

/**
 * `open` starts from the bare chat and leaves the modal open. It must be repeatable, because one
 * row calls it several times.
 */
type Row = {
  /** What of the source draws it. */
  of: string
  open: () => Promise<unknown>
  /** It plays or records itself, so the song stops. */
  sounds?: true
}

/** Whatever can lie over a chat. */
const MODALS: Record<string, Row> = {
  'more reactions': {
    of: 'features/stickers/ReactionPicker',
    async open() {
      await menu('')
      await button('More reactions').click()
    },
  },
  'menu of the chat': { of: 'ui/kit/PopoverMenu', open: () => button('More', main()).click() },
  quote: {
    of: 'ui/chat/QuotePicker',
    async open() {
      await menu('More')
      await page.getByRole('menuitem', { name: 'Quote' }).click()
    },
  },
  day: { of: 'ui/chat/JumpToDate', open: () => button('Today', main()).click() },
  forward: { of: 'features/message-actions/ForwardPicker', open: () => menu('Forward') },
  question: { of: 'ui/kit/DialogHost', open: () => menu('Delete') },
  report: { of: 'features/person-sheets/ReportSheet', open: () => menu('Report') },
  note: {
    of: 'features/person-sheets/LineSheet',
    // Text is typed into it so that `shown` has something to lose: an empty field would look the
    // same after being drawn anew.
    async open() {
      await header('Note')
      await front().getByRole('textbox').fill('Likes tea')
    },
  },
  attach: { of: 'features/attach/AttachSheet', open: () => attach() },
  poll: {
    of: 'features/polls/PollComposer',
    async open() {
      await attach('Poll')
      await page.getByPlaceholder('Ask a question').fill('Tea?')
    },
  },
  place: { of: 'features/places/LocationSheet', open: () => attach('Place') },
  'ways to send': {
    of: 'ui/chat/useSendMenu',
    // The draft that the test types first is what there is to send here.
    open: () => button('Send', main()).click({ button: 'right' }),
  },
  time: {
    of: 'ui/composer/WhenPicker',
    async open() {
      await button('Send', main()).click({ button: 'right' })
      await button('Send later', front()).click()
    },
  },
  camera: {
    of: 'features/attach/Camera',
    async open() {
      await attach()
      await button('Camera', front()).click()
    },
  },
  'new sticker': {
    of: 'features/sticker-making/editor/StickerEditor',
    async open() {
      await panel('Stickers')
      await page.getByRole('tab', { name: 'My stickers', exact: true }).click()
      // The wait for the file chooser starts together with the click. Begun afterwards, it could
      // miss the event.
      const [chooser] = await Promise.all([
        page.waitForEvent('filechooser'),
        button('Make a sticker').click(),
      ])
      const buffer = drawPicture(300, 300, 90)
      await chooser.setFiles([{ name: 'a.png', mimeType: 'image/png', buffer }])
    },
  },
  'new GIF': {
    of: 'features/gifs/NewGifSheet',
    async open() {
      await panel('GIFs')
      await page.getByRole('tab', { name: 'Mine', exact: true }).click()
      await button('Add a GIF').click()
    },
  },
  sticker: {
    of: 'features/stickers/Preview',
    async open() {
      await panel('Stickers')
      await page.getByRole('tablist').last().getByRole('tab').last().click()
      await page.getByRole('button', { name: '🛸' }).click({ button: 'right' })
    },
  },
  link: {
    of: 'features/link-player/LinkPlayer',
    open: () => main().getByRole('button', { name: /watch/ }).click(),
    sounds: true,
  },
  'drawn photo': {
    of: 'features/photos/editor/PhotoEditModal',
    // Goes through the viewer, so the editor opens on top of another modal, and leaving it may
    // uncover that one.
    async open() {
      await button('Photo', main().locator('article')).click()
      await button('Edit', front()).click()
    },
  },
  photo: {
    of: 'features/photos/viewer/PhotoViewer',
    open: () => button('Photo', main().locator('article')).click(),
  },
  film: {
    of: 'features/films/VideoViewer',
    open: () => button('Play', main().locator('article')).last().click(),
    sounds: true,
  },
}

/** All that stands in what is open. */
const shown = () =>
  front().evaluateAll(all =>
    all.map(modal => [
      modal.ariaLabel,
      ...[...modal.querySelectorAll('input:not([type=range]), textarea')].map(
        field => (field as HTMLInputElement).value,
      ),
    ]),
  )
const address = () => {
  const { pathname, search } = new URL(page.url())
  return pathname + search
}
/**
 * The three things no modal may change. The number of messages comes from the server, so a file
 * that was sent behind the modal would show up here as one more.
 */
const chatNow = async () => [
  address(),
  await writingIn(page).inputValue(),
  (await ann.api.listMessages(chat)).length,
]

/** Onto whatever is in front. */
const give = (how: 'drop' | 'paste', name: string, type: string) =>
  page.evaluate(
    ([how, name, type]) => {
      // Built inside the page, as neither a DataTransfer nor a File can be passed in from the
      // test; just the three strings cross over.
      const data = new DataTransfer()
      data.items.add(new File(['Some bytes'], name!, { type }))
      const event = { bubbles: true, cancelable: true }
      // The event starts at the focused element and bubbles from there, so both the modal and the
      // chat's listeners further up get a chance to take it.
      const at = document.activeElement ?? document.body
      if (how === 'paste') return at.dispatchEvent(new ClipboardEvent(how, { ...event, clipboardData: data }))
      for (const step of ['dragover', 'drop'])
        at.dispatchEvent(new DragEvent(step, { ...event, dataTransfer: data }))
    },
    [how, name, type],
  )

async function goAway() {
  for (const state of ['hidden', 'visible'])
    await page.evaluate(next => {
      // The property has to be configurable, because the second round defines it again to make the
      // page visible.
      Object.defineProperty(document, 'visibilityState', { get: () => next, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
}

async function takeCall() {
  // Bob's call is written straight to the database, so no second browser is needed. It is ended
  // there too, after which Ann's page goes back to the chat.
  await good(bob.db.from('call_sessions').insert({ conversation_id: chat }).select('id').single())
  await button('Accept').click()
  await expect.poll(address).toMatch(/^\/call/)
  await server.own(query => query("update call_sessions set status = 'ended'"))
  await page.goBack()
}

async function closeAll() {
  // At most five tries, so a modal that refuses to close fails the check below instead of hanging.
  // Where a question offers Leave, that is pressed, as Escape would merely return to the modal.
  for (let tries = 0; tries < 5 && (await front().count()); tries++) {
    const leave = button('Leave', front())
    if (await leave.count()) await leave.click()
    else await page.keyboard.press('Escape')
    await page.waitForTimeout(100)
  }
  expect(await shown()).toEqual([])
}

// A row that failed halfway leaves its modal open, and without this the next row would fail as
// well.
beforeEach(closeAll)

test.each(Object.entries(MODALS))('%s', async (_, { open, sounds }) => {
  await writingIn(page).fill('Half a sen')
  // null means that nothing is heard. The song plays on from row to row and is started again where
  // a row with sound has stopped it.
  if ((await heardAt(page)) === null)
    await main().locator('article').first().getByRole('button', { name: /^Play/ }).click()
  await expect.poll(() => heardAt(page)).not.toBe(null)
  const before = await chatNow()
  // Does nothing while the modal is still there. Whether it survives the lock or the call is left
  // to the modal, and this brings both cases to the same state.
  const openAgain = async () => {
    if (await front().count()) return
    await open()
    await front().first().waitFor()
    await page.waitForTimeout(100)
  }

  await openAgain()
  const mine = await shown()
  await give('drop', 'Plan.pdf', 'application/pdf')
  await give('paste', 'Lake.png', 'image/png')
  await page.waitForTimeout(100)
  // Neither file may get into the modal or close it, and the later look at the chat shows that it
  // was not sent there either.
  expect(await shown()).toEqual(mine)
  if (!sounds) expect(await heardAt(page)).not.toBe(null)

  await goAway()
  // Back is pressed while the lock is up. It must not reach the chat underneath, so the address is
  // compared once the lock is gone.
  await page.goBack()
  await page.waitForTimeout(200)
  await unlock()
  expect(await chatNow()).toEqual(before)
  // Either outcome is allowed, closed or still open, but one that is open must have kept its
  // fields.
  if (await front().count()) expect(await shown()).toEqual(mine)

  await openAgain()
  await takeCall()
  await expect.poll(chatNow).toEqual(before)
  if (await front().count()) expect(await shown()).toEqual(mine)

  const ways = [() => page.keyboard.press('Escape'), () => page.goBack(), () => page.mouse.click(4, 400)]
  for (const leave of ways) {
    await openAgain()
    const { length } = await shown()
    await leave()
    expect(await page.getByRole('alertdialog').count()).toBe(0)
    // Escape and Back have to change the number of usable dialogs, by closing this one or by
    // asking first. The click at the left edge is exempt, as a modal that fills the window has
    // nothing beside it.
    if (leave !== ways[2]) await expect.poll(async () => (await shown()).length).not.toBe(length)
    await closeAll()
    expect(await chatNow()).toEqual(before)
  }
})

/**
 * The word boundary keeps longer names out: `<Modal` matches, `<ModalTitle` does not.
 */
const FRAMES = /<(AppModal|Modal|CardSheet|FormSheet|ActionSheet|PhotoViewer|VideoViewer)\b/
const source = fileURLToPath(new URL('../interface/src/', import.meta.url))

/** What lies over no chat, and frames in which others stand. */
const ELSEWHERE = [
  /^features\/(account|administration|comments|feed|invites|lock|people|profile|secret|settings|space|stories)\//,
  /^ui\/(chat-list|kit)\/(?!PopoverMenu|DialogHost)/,
  /^features\/(chat-preview\/PreviewMessages|films\/OpenFilm|photos\/chat-part|shared-media\/opening)$/,
]

/** Not opened here: each stands in the same frame as one of the rows. */
const ALIKE = [
  'features/attach/AlbumComposer',
  'features/call/IncomingCallSheet',
  'features/games/chat/GameChat',
  'features/gifs/Preview',
  'features/message-actions/MessageActions',
  'features/not-sent/NotSentSheet',
  'features/recording/NoteRecorder',
  'features/sticker-making/NewStickerSheet',
  'features/sticker-making/SoundSheet',
  'features/sticker-making/editor/TextEntry',
  'features/stickers/PackMenu',
  'features/stickers/PackSheet',
  'features/stickers/StickerPeek',
  'features/topics/TopicSheet',
  'features/view-once/ViewOnceViewer',
]

test('each modal over a chat has its row here', () => {
  // Any component that draws one of the frames counts, apart from tests. Separators are made
  // uniform before the patterns are applied, as they are written with forward slashes.
  const views = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter(
      path =>
        path.endsWith('.tsx') && !path.includes('.test.') && FRAMES.test(readFileSync(source + path, 'utf8')),
    )
    .map(path => path.replaceAll('\\', '/').replace('.tsx', ''))
    .filter(path => !ELSEWHERE.some(place => place.test(path)))
  const rows = [...Object.values(MODALS).map(({ of }) => of), ...ALIKE]
  // Works both ways: a new modal without a row fails, and so does a row whose file was moved or no
  // longer draws a frame. The set lets several rows name the same source.
  expect(views.toSorted()).toEqual([...new Set(rows)].toSorted())
})
