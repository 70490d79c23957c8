/*
 * Edits profiles through the page and compares three views of them: the form, the stored row and
 * what another person or tab sees. One server lasts for all tests, and so do their changes: Ann's
 * name and ID move on from test to test, and Bob's test of saving relies on his text about himself
 * being still empty. Ann's first session is used to the end, whatever her ID is by then. The last
 * test moves the server's clock by eight days, so tests that depend on the time belong before it.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, password, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, closePages, openApp } from './support/app'
import { openOnline } from './support/online'

const DAY = 86_400_000

let server: TestServer
let ann: Somebody
let bob: Somebody
let group: string
beforeAll(async () => {
  server = await startTestServer({ grants: true })
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const conversation_id = await good(bob.db.rpc('open_dm', { p_other: ann.id }))
  await good(bob.db.from('messages').insert({ conversation_id, body: 'Hello' }).select())
  group = (await good(ann.db.rpc('create_group', { p_title: 'Lake', p_member_ids: [bob.id] }))).id
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

afterEach(closePages)

const open = (person: Somebody, path: string) => openOnline(server, person, { path })

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * Waits until the dialog is gone, because the same title can come again: a second "Could not save"
 * would otherwise be mistaken for the first.
 */
async function read(page: Page, title: string) {
  const dialog = page.getByRole('dialog', { name: title })
  await dialog.getByRole('button', { name: 'Done' }).click()
  await dialog.waitFor({ state: 'detached' })
}
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })
/**
 * Reads the row through Ann's own session, past all pages. The columns come as plain text that the
 * types cannot follow, hence the cast.
 */
const stored = async (columns: string) =>
  (await good(ann.db.from('profiles').select(columns).eq('id', ann.id).single())) as Record<string, unknown>

const photos = (page: Page) => page.getByRole('button', { name: /^Open the photo/ })
/**
 * Meant for a profile without photos: the last wait accepts exactly one match and throws when
 * there are more.
 */
async function addPhoto(page: Page) {
  await button(page, 'Add a photo or video').click()
  // The chooser is awaited while the button is pressed, or its event could be over before anyone
  // listens.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button(page, 'Photo or video from gallery').click(),
  ])
  await chooser.setFiles('interface/assets/demo/medeu.jpg')
  await button(page, 'Done').click()
  await photos(page).waitFor()
}

test('what one changes of oneself is what others see', async () => {
  const mine = await open(ann, '/profile')
  // A second tab of the same session; it has to show the new ID and photo without being reloaded.
  const besides = await openApp({ url: server.url, context: mine.context(), path: '/settings' })
  await addPhoto(mine)
  // The labels count from 1 and the stored colours from 0, so "Name colour 4" is kept as 3.
  await button(mine, 'Name colour 4').click()
  await button(mine, 'Avatar colour 5').click()
  await field(mine, 'Name').fill('Anna Lake')
  await field(mine, 'Your link').fill('https://lake.example/anna')
  await field(mine, 'Velmo ID').fill('@Anna_Lake')
  await button(mine, 'Save').click()
  await mine.getByText('You now sign in as @anna_lake.').waitFor()
  await besides.getByText('@anna_lake').first().waitFor()
  await besides.locator('main img').first().waitFor()
  expect(await stored('display_name,velmo_id,links,name_color')).toEqual({
    display_name: 'Anna Lake',
    velmo_id: 'anna_lake',
    links: ['lake.example/anna'],
    name_color: 3,
  })

  await good(ann.db.from('messages').insert({ conversation_id: group, body: 'Who swims?' }).select())
  const theirs = await open(bob, `/chat/${group}`)
  const name = theirs.locator('article').filter({ hasText: 'Who swims?' }).getByText('Anna Lake')
  // Bob's page draws the name in the colour that belongs to the stored 3.
  expect(await name.evaluate(text => getComputedStyle(text).color)).toBe('rgb(35, 133, 61)')
  await theirs.goto(`${server.url}/person/${ann.id}`)
  await theirs.getByText('lake.example/anna').waitFor()
  await theirs.locator('main img').first().waitFor()

  await server.signIn('anna_lake', password)
  // The old ID stops working as soon as the new one holds.
  await expect(server.signIn('annie', password)).rejects.toThrow()
  // Her other session goes on.
  expect(await stored('id')).toEqual({ id: ann.id })
})

test('what the server refuses stays as it was typed, and nothing of it is kept', async () => {
  const page = await open(ann, '/profile')
  const { display_name: before } = await stored('display_name')
  await field(page, 'Name').fill('Anna of the Lake')
  await field(page, 'Your link').fill('rowing.example')
  const saving = 'PATCH /sb/rest/v1/profiles'
  const refused = { code: '23514', message: 'links_refused' }
  // One answer gives a reason and the other, a 502, gives none. Either way the typed text stays
  // and the stored name is the old one.
  for (const answer of [
    { status: 400, json: refused },
    { status: 502, json: {} },
  ]) {
    server.fail({ on: saving, answer, times: 1 })
    await button(page, 'Save').click()
    await read(page, 'Could not save')
    expect(await field(page, 'Name').inputValue()).toBe('Anna of the Lake')
    expect(await field(page, 'Your link').inputValue()).toBe('rowing.example')
    expect(await stored('display_name')).toEqual({ display_name: before })
  }

  // The new ID holds all the same, even where the answer gets lost, and one has to know it.
  await page.route('**/rpc/set_velmo_id', async route => {
    // The request does reach the server and changes the ID; only the answer is withheld. The page
    // sees a failed call and has to find out for itself that it worked.
    await route.fetch()
    await route.abort()
  })
  await field(page, 'Velmo ID').fill('anna_rows')
  // The rest of the form is refused in the same save, so the ID changes while the name does not.
  // Hence two dialogs, one after the other.
  server.fail({ on: saving, answer: { status: 400, json: refused }, times: 1 })
  await button(page, 'Save').click()
  await read(page, 'Could not save')
  await page.getByText('You now sign in as @anna_rows.').waitFor()
  await read(page, 'Velmo ID changed')
  // The second save brings the name and must get along with an ID that is already in force.
  await button(page, 'Save').click()
  await expect
    .poll(() => stored('display_name,velmo_id'))
    .toEqual({
      display_name: 'Anna of the Lake',
      velmo_id: 'anna_rows',
    })
})

test('nothing is lost that is typed while one saves, or was changed elsewhere meanwhile', async () => {
  const page = await open(bob, '/profile')
  const save = button(page, 'Save')
  await field(page, 'Name').fill('Bobby Ray')
  // Changes the links behind the page's back, while it still holds the old ones and an unsaved
  // name.
  await good(
    bob.db
      .from('profiles')
      .update({ links: ['b.example'] })
      .eq('id', bob.id)
      .select(),
  )
  // The delay of a second leaves time to type into About while the save is under way.
  server.fail({ on: 'PATCH /sb/rest/v1/profiles', delayMs: 1000, times: 1 })
  await save.click()
  await field(page, 'About').fill('Bakes')
  const about = () => good(bob.db.from('profiles').select('display_name,bio,links').eq('id', bob.id).single())
  // The save wrote the name alone. The links from elsewhere survive, and the later text is not in
  // it yet.
  await expect.poll(about).toEqual({ display_name: 'Bobby Ray', bio: '', links: ['b.example'] })
  // Had the end of the first save reset the form, "Bakes" would be gone and this would store
  // nothing.
  await save.click()
  await expect.poll(about).toMatchObject({ bio: 'Bakes' })
})

test('a photo added after the last one was deleted stays closed', async () => {
  const page = await open(bob, '/profile')
  await addPhoto(page)
  await photos(page).click()
  const remove = button(page, 'Delete')
  await remove.click()
  // The first press asks, and the last button of that name is the one that confirms.
  await remove.last().click()
  await photos(page).waitFor({ state: 'detached' })
  await addPhoto(page)
  // Gives the viewer time to open by mistake. Its Delete button would give it away.
  await page.waitForTimeout(300)
  expect(await remove.count()).toBe(0)
})

test('a status is asked for once its conditions are met, and then stands under the name', async () => {
  const page = await open(ann, '/badge')
  const send = button(page, 'Send request')
  // Used twice, since the reload empties the form.
  const fill = async () => {
    await button(page, 'Writer').click()
    await field(page, 'Proof link').fill('https://lake.example/anna')
  }
  await fill()
  // The form is complete, so what is lacking are the conditions: a text about oneself and some
  // days of membership, which the next lines supply.
  expect(await send.isDisabled()).toBe(true)
  await good(ann.db.from('profiles').update({ bio: 'Rows' }).eq('id', ann.id).select())
  await server.advance(8 * DAY)
  await page.reload()
  await fill()
  await send.click()
  await read(page, 'Request sent.')
  const theirs = await open(bob, `/person/${ann.id}`)
  await theirs.getByText('Writer').waitFor()
})
