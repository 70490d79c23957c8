/*
 * Drives the app in a browser through three flows: leafing through and changing a group's
 * pictures, cutting a picked avatar, and finding, opening and deleting a chat with a person. The
 * first flow starts its own server, joins two accounts and fills the group through the database
 * client before a page opens; the other two need only `openApp`. Each test makes its own pages and
 * passes nothing to the next, and `closeApp` runs once after them all.
 */
import { afterAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer } from '../server/testing'
import { closeApp, openApp } from './support/app'
import { openOnline } from './support/online'

afterAll(closeApp)

const jpeg = Buffer.from(
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAgGBgcGBQgHBwcJCQgKDBQNDAsLDBkSEw8UHRofHh0aHBwgJC4nICIsIxwcKDcpLDAxNDQ0Hyc5PTgyPC4zNDL/wAALCAABAAEBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAACf/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AVN//2Q==',
  'base64',
)

/**
 * Uploads and registers one picture at a time, so that the order is certain: with a count of 5,
 * `0.jpg` is the oldest and `4.jpg` the newest. The viewer test depends on it.
 */
async function wear({ db }: Somebody, group: string, count: number) {
  for (let n = 0; n < count; n++) {
    const p_path = `c/${group}/g/${n}.jpg`
    await good(db.storage.from('velmo-avatars').upload(p_path, jpeg, { contentType: 'image/jpeg' }))
    const avatar = { p_conversation: group, p_path, p_video_path: null, p_duration_ms: null }
    await good(db.rpc('avatar_add', avatar))
  }
}

test('who changes a group’s pictures stays where they were, and the others see the new main one', async () => {
  const server = await startTestServer()
  const [ann, bob] = await Promise.all(['annie', 'bobby'].map(id => server.join(id)))
  await bob!.db.rpc('set_group_invites', { p_value: 'everyone' })
  const made = { p_title: 'Walkers', p_member_ids: [bob!.id] }
  const { id: group } = await good(ann!.db.rpc('create_group', made))
  await wear(ann!, group, 5)

  const mine = await openOnline(server, ann!, { path: `/about/${group}` })
  await mine.getByRole('button', { name: 'Open the photo' }).click()
  const viewer = mine.getByRole('dialog', { name: 'Photo' })
  const place = (text: string) => viewer.getByText(text, { exact: true }).waitFor()
  await place('1 of 5')
  await mine.keyboard.press('ArrowRight')
  await mine.keyboard.press('ArrowRight')
  await place('3 of 5')
  // The newest picture comes first, so the third of five is `2.jpg`. Once it is deleted, place 3
  // holds `1.jpg`, and one step to the right reaches `0.jpg`, the picture that Bob must see as the
  // main one.
  await viewer.getByRole('button', { name: 'Delete' }).click()
  await mine.getByRole('dialog', { name: 'Delete this avatar?' }).getByText('Delete', { exact: true }).click()
  await place('3 of 4')

  await mine.keyboard.press('ArrowRight')
  await place('4 of 4')
  await viewer.getByRole('button', { name: 'Set as main' }).click()
  await place('1 of 4')
  await viewer.getByText('Main', { exact: true }).waitFor()

  const theirs = await openOnline(server, bob!, { path: '/chats' })
  await theirs.locator(`img[src*="${group}/g/0.jpg"]`).first().waitFor()
  expect([...mine.errors, ...theirs.errors]).toEqual([])
  await server.close()
})

test('a picked photo is cut square, and cancelling changes nothing', async () => {
  const page = await openApp({ path: '/workspace?panel=avatar-galleries' })
  const add = page.getByRole('button', { name: 'Add a photo or video' })
  const pick = async () => {
    // Listening begins before the click, because a chooser that opens at once would be missed by a
    // later wait.
    const chooser = page.waitForEvent('filechooser')
    await add.click()
    await (await chooser).setFiles('interface/assets/demo/medeu.jpg')
    await page.getByRole('radio', { name: '1:1', checked: true }).waitFor()
  }
  const pictures = page.getByRole('button', { name: /^Open the photo/ })
  await pick()
  await page.getByRole('button', { name: 'Cancel' }).click()
  // `count` does not wait, so zero means something only after the add button can be used again.
  await add.and(page.locator(':enabled')).waitFor()
  expect(await pictures.count()).toBe(0)
  await pick()
  await page.getByRole('button', { name: 'Done' }).click()
  // `evaluate` accepts exactly one image, so a picture left by the cancelled pick would fail here
  // too. The natural size is 0 until the image has loaded, hence the poll.
  const size = () =>
    pictures.locator('img').evaluate(image => {
      const { naturalWidth, naturalHeight } = image as HTMLImageElement
      return [naturalWidth, naturalHeight]
    })
  await expect.poll(size).toEqual([512, 512])
})

test('somebody is found, written to where there is room, and their chat deleted for oneself alone', async () => {
  const page = await openApp({ path: '/people', width: 600, height: 700 })
  const field = page.getByPlaceholder('Find by Velmo ID or name')
  const person = (name: string) => page.getByRole('button', { name: new RegExp(`^${name},`) })
  await person('Айгерим Омарова').waitFor()
  // There is no chat to look into yet, and none may open by itself later.
  await person('Тимур Ли').click({ button: 'right' })
  await field.fill('@timur')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.waitForURL(/\/chat\/c-p-timur/)
  await page.getByPlaceholder('Message').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
  await page.goBack()

  // At 600 × 700 the chat had a path of its own; at 700 × 600 the same person opens as a parameter
  // of `/chats`.
  await page.setViewportSize({ width: 700, height: 600 })
  await person('Тимур Ли').click()
  await page.waitForURL(/\/chats\?chat=c-p-timur/)
  await page.goBack()
  await page.waitForURL(/\/(people|chats)$/)
  await page.getByRole('tab', { name: 'Contacts' }).click()

  await field.fill('тимур')
  await person('Тимур Ли').click({ button: 'right' })
  await page.getByRole('dialog', { name: 'Тимур Ли' }).getByText('Delete chat').click()
  await page.getByText('Delete for me').click()
  await page.getByText('Chat deleted').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('tab', { name: /Chats/ }).click()
  // Another chat's name proves that the list is drawn; without it, a count of zero could come from
  // a page still empty.
  await page.getByText('Product Crew').first().waitFor()
  expect(await page.getByText('Тимур Ли').filter({ visible: true }).count()).toBe(0)
  expect(page.errors).toEqual([])
})
