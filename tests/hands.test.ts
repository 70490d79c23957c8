// What a hand meets every day: presses that come twice, quick swipes, right clicks, and Escape.
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { openApp } from './support/app'
import { restingPlace } from './support/calm'
import { writingIn } from './support/open-chat'
import { closeScripted, openScripted } from './support/scripted'

afterAll(closeScripted)

/**
 * Gives movements half a second to end. It is needed before isVisible, which answers at once and
 * does not wait.
 */
const settled = (page: Page) => page.waitForTimeout(500)

test('over a chat beside the list each Escape closes one thing, the last opened first', async () => {
  const page = await openApp({ path: '/chats?chat=c-velmo' })
  const chat = page.getByRole('main')
  await writingIn(page).waitFor()
  // One sign for each thing that can be open. The order of the keys is the order in which left
  // names them, so profile comes before the others in the comparisons below.
  const things = {
    profile: page.getByRole('menuitem', { name: 'My devices' }),
    message: page.getByRole('menuitem', { name: 'Reply' }),
    panel: chat.getByRole('tab', { name: 'GIFs' }),
    comments: page.getByPlaceholder('Your comment'),
    chat: page.getByRole('button', { name: 'Close chat' }),
  }
  const open = {
    profile: () => page.getByRole('button', { name: 'Velmo', exact: true }).last().click(),
    message: () => chat.getByRole('article').last().getByText('Пока').click({ button: 'right' }),
    panel: () => chat.getByRole('button', { name: 'Stickers' }).last().click(),
    comments: () => chat.getByRole('button', { name: 'Comments' }).last().click(),
  }
  const left = async () => {
    await settled(page)
    // What is hidden turns into an empty list, which flat removes. With the panel open over the
    // chat, the result is ['panel', 'chat'].
    const shown = Object.entries(things).map(async ([name, thing]) => ((await thing.isVisible()) ? name : []))
    return (await Promise.all(shown)).flat()
  }
  for (const under of ['message', 'panel', 'comments'] as const) {
    await open[under]()
    await things[under].waitFor()
    // Taken as it is now, so that the first Escape can be held against exactly this state: it may
    // close the profile menu and nothing under it.
    const before = await left()
    // Whatever closes by a press elsewhere is alone.
    if (under !== 'message') {
      await open.profile()
      expect(await left()).toEqual(['profile', ...before])
      await page.keyboard.press('Escape')
      expect(await left()).toEqual(before)
    }
    await page.keyboard.press('Escape')
    // The second argument names the round in a failure, as all three share this line.
    expect(await left(), under).toEqual(['chat'])
  }
  // With nothing left above it, the chat itself is closed by the next Escape.
  await page.keyboard.press('Escape')
  expect(await left()).toEqual([])
})

test('three presses on one spot of the sticker panel attach one sticker three times', async () => {
  const page = await openApp({ path: '/chats?chat=c-family' })
  await writingIn(page).fill('See you')
  await page.getByRole('main').getByRole('button', { name: 'Stickers' }).last().click()
  await page.getByRole('tab', { name: 'Stickers' }).click()
  await settled(page)
  // The spot is measured once, when the panel rests, and all three presses go to the same point of
  // the window. If an attached sticker pushed the panel away, the next press would hit a different
  // sticker.
  const { x, y, width, height } = await restingPlace(page.locator('[class*=_cell_]').nth(5))
  for (let n = 1; n <= 3; n++) {
    await page.mouse.click(x + width / 2, y + height - 6)
    // Each press is seen to have worked before the next one follows.
    await expect.poll(() => page.getByRole('button', { name: 'Remove' }).count()).toBe(n)
  }
  const pinned = page.locator('[class*=_pinned_] img')
  const pictures = await pinned.evaluateAll(all => all.map(each => (each as HTMLImageElement).src))
  // Three attached pictures with one address between them mean that it was the same sticker each
  // time.
  expect(new Set(pictures).size).toBe(1)
})

test('a swipe of the eraser in three moves leaves none of ten lines', async () => {
  const page = await openApp({ path: '/workspace?panel=photos' })
  await page.getByText('Edit 4000 × 3000').click()
  const editor = page.getByRole('dialog', { name: 'Edit photo' })
  await editor.getByRole('radio', { name: 'Draw' }).click()
  await editor.getByRole('radio', { name: 'Pen' }).click()
  await settled(page)
  const box = await restingPlace(page.locator('[class*=stage] > [class*=box]'))
  // Turns parts of the picture into points of the window: with a left edge at 100 and a width of
  // 550, the part 1/11 lies at 150.
  const at = (part: number, y: number) => [box.x + part * box.width, box.y + y * box.height] as const
  // Ten upright lines stand at 1/11 to 10/11 of the width and reach from 30 to 70 percent of the
  // height, so a swipe at half the height crosses each of them.
  for (let n = 1; n <= 10; n++) {
    await page.mouse.move(...at(n / 11, 0.3))
    await page.mouse.down()
    await page.mouse.move(...at(n / 11, 0.7), { steps: 4 })
    await page.mouse.up()
  }
  const lines = editor.locator('svg path[stroke-width]')
  // The drawing may hold other paths that fit the selector, so the difference is compared and not
  // the number left.
  const drawn = await lines.count()
  await editor.getByRole('radio', { name: 'Eraser' }).click()
  await page.mouse.move(...at(0.02, 0.5))
  await page.mouse.down()
  // Three steps put the pointer at 0.34, 0.66 and 0.98, and none of the lines stands exactly
  // there; the first three are at 0.09, 0.18 and 0.27. They can vanish only if the eraser works
  // along the way between two points.
  await page.mouse.move(...at(0.98, 0.5), { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => drawn - (await lines.count())).toBe(10)
})

test('a right click on a long text opens what can be done with it, and so does “Not sent”', async () => {
  const page = await openScripted(
    server => {
      server.addPerson('anna', 'Anna Petrova')
      server.addChat({ id: 'c', members: ['demo-user', 'anna'] })
      // Ninety repeats make the message tall enough for a press 200 pixels below its top.
      server.write('c', 'anna', 'We met by the old bridge. '.repeat(90))
      // Sending a message is lost and every other operation goes through, which is how the reply
      // comes to say "Not sent".
      server.link.fateOf = ({ operation }) => (operation === 'sendMessage' ? { lost: 'there' } : {})
    },
    { path: '/chat/c' },
  )
  await page.getByText('We met by').click({ button: 'right', position: { x: 40, y: 200 } })
  await page.getByRole('dialog').getByRole('button', { name: 'Reply' }).click()
  await writingIn(page).fill('Hello')
  await writingIn(page).press('Enter')
  await page.getByRole('article').getByRole('button', { name: 'Not sent' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Send again' }).waitFor()
})

test('comments take what one types, from the moment they open', async () => {
  const page = await openApp({ path: '/chats?chat=c-velmo' })
  await page.getByRole('main').getByRole('button', { name: 'Comments' }).last().click()
  const field = page.getByPlaceholder('Your comment')
  await field.waitFor()
  // The keyboard types into whatever has the focus, and the field is never pressed, so the letters
  // arrive only if it took the focus by itself.
  await page.keyboard.type('Good')
  // A press on the empty list must not take the focus away, or "news" would be missing from the
  // field.
  await page.getByText('No comments yet').click()
  await page.keyboard.type('news')
  await expect.poll(() => field.inputValue()).toBe('Goodnews')
})
