/*
 * Writes, answers, stops and retracts polls through the pages and checks the result on a second
 * person's page and in the database. Four people share one group on one server; Ann, the first of
 * them, creates it and later the quiz. The quiz test takes the first row of the questions table as
 * its own, so no test before it may store a poll on that server. The vote that is taken back
 * happens in an app opened without any of the four.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let people: Somebody[]
let path: string
beforeAll(async () => {
  server = await startTestServer()
  // Promise.all keeps the order of the names, so people[0] is Annie, whichever join ends first.
  people = await Promise.all(['annie', 'bobby', 'carla', 'david'].map(id => server.join(id)))
  const [ann, ...others] = people
  // The three others open themselves to invitations before the group is created with them as
  // members.
  await Promise.all(others.map(({ db }) => db.rpc('set_group_invites', { p_value: 'everyone' })))
  const group = { p_title: 'Room', p_member_ids: others.map(({ id }) => id) }
  path = `/chat/${(await good(ann!.db.rpc('create_group', group))).id}`
})
// A failure set for nine times may not be used up by its test, and the rest would hit the next
// one.
afterEach(() => server.heal())
afterAll(async () => {
  await closeApp()
  await server.close()
})

async function open(person: Somebody, chat = path) {
  const page = await openOnline(server, person, { path: chat })
  // The field for writing shows that the chat has loaded and can be used.
  await writingIn(page).waitFor()
  return page
}

test('a quiz is written by keyboard, created once though its answer is lost, answered by all, and stopped', async () => {
  const [mine, theirs] = await Promise.all(people.slice(0, 2).map(person => open(person)))
  await mine!.getByRole('button', { name: 'Attach' }).click()
  await mine!.getByRole('tab', { name: 'Poll' }).click()
  // Nothing is clicked before typing: the form itself has to put the focus into the question.
  await mine!.getByPlaceholder('Ask a question').waitFor()
  await mine!.keyboard.type('Which is a fish?')
  await mine!.getByLabel('Option 1').focus()
  await mine!.keyboard.type('Whale')
  // Enter leads on to the next option, so three are written without the mouse.
  await mine!.keyboard.press('Enter')
  await mine!.keyboard.type('Newt')
  await mine!.keyboard.press('Enter')
  await mine!.keyboard.type('Eel')
  // Leaves a gap between Whale and Eel. Empty options are dropped on creation, so the right answer
  // moves from index 2 to index 1, as the stored row shows.
  await mine!.getByLabel('Option 2').fill('')
  await mine!.getByRole('switch', { name: 'Quiz mode' }).press('Space')
  await mine!.getByRole('radio', { name: /right answer: Eel/ }).press('Enter')

  // The server creates the poll but its answer gets lost, so the page has to ask again. The single
  // article on the other page proves that the repeats added nothing.
  server.fail({ on: 'rpc/create_poll', times: 9, loseAnswer: true })
  await mine!.keyboard.press('Control+Enter')
  await expect.poll(() => mine!.getByRole('dialog').count()).toBe(0)
  await theirs!.getByText('Anonymous quiz').waitFor()
  expect(await theirs!.locator('article').count()).toBe(1)

  const [poll] = await server.own(query => query('select message_id, options, correct from app.questions'))
  expect(poll).toMatchObject({ options: ['Whale', 'Eel'], correct: 1 })
  const vote = { p_message: poll!.message_id, p_choices: [1] }
  // Three votes for Eel go straight to the server and one for Whale through the page: 3 of 4 is
  // the 75% awaited below.
  await Promise.all([
    theirs!.getByRole('radio', { name: 'Whale' }).click(),
    ...[people[0]!, ...people.slice(2)].map(({ db }) => good(db.rpc('vote_poll', vote))),
  ])
  await Promise.all([mine!, theirs!].map(page => page.getByText('4 votes').waitFor()))
  await theirs!.getByRole('radio', { name: 'Eel, 75%' }).waitFor()

  await theirs!.getByRole('article').getByText('Which is a fish?').last().click({ button: 'right' })
  // Reply proves that the menu is open; without it the missing entry could just be one that is yet
  // to appear.
  await theirs!.getByRole('menuitem', { name: 'Reply' }).waitFor()
  expect(await theirs!.getByRole('menuitem', { name: 'Stop poll' }).count()).toBe(0)
  await theirs!.keyboard.press('Escape')
  await mine!.getByText('Which is a fish?').last().click({ button: 'right' })
  await mine!.getByRole('menuitem', { name: 'Stop poll' }).click()
  // The menu only asks; the button of the same name in the dialog stops the poll.
  await mine!.getByRole('dialog').getByRole('button', { name: 'Stop poll' }).click()
  await theirs!.getByText('Final results').waitFor()
})

test('a vote is taken back from the menu', async () => {
  const page = await openApp({ path: '/chats?chat=c-family', width: 420, height: 800 })
  await page.getByRole('button', { name: 'Attach' }).click()
  await page.getByRole('tab', { name: 'Poll' }).click()
  await page.getByLabel('Question').fill('Tea?')
  await page.getByLabel('Option 1').fill('Green')
  await page.getByLabel('Option 2').fill('Black')
  await page.getByRole('button', { name: 'Create' }).click()
  await page.getByRole('radio', { name: 'Black' }).click()
  // The share joins the name once the vote counts, so the menu opens on a vote that is already
  // there.
  await page.getByRole('radio', { name: /^Black, \d+%/, checked: true }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Retract vote' }).click()
  // With the vote gone the share goes too, and the exact name no longer fits "Black, 0%".
  await page.getByRole('radio', { name: 'Black', exact: true, checked: false }).waitFor()
})

test('one’s own chat takes no polls', async () => {
  const [ann] = people
  const page = await open(ann!, `/chat/${await good(ann!.db.rpc('saved_chat'))}`)
  await page.getByRole('button', { name: 'Attach' }).click()
  // The File tab shows that the sheet is drawn, so that the count of zero means something.
  await page.getByRole('tab', { name: 'File' }).waitFor()
  expect(await page.getByRole('tab', { name: 'Poll' }).count()).toBe(0)
})
