import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { ann, chat, server } from './support/ann-and-bob'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

const SESSION = 'sb-localhost-auth-token'

/** What the server has as well: chats, each of them short, and links. */
function copies() {
  const chats = Array.from({ length: 12 }, (_, n) => `chat${n}`)
  const messages = [{ id: 'm', body: 'x', senderId: 'p', createdAt: '', mine: false }]
  // At 100,000 characters the link is by far the largest copy, and its end lies a day ahead, so it
  // has not run out.
  const link = { url: 'x'.repeat(100_000), until: Date.now() + 86_400_000 }
  return {
    'velmo.cache.index': JSON.stringify(chats),
    ...Object.fromEntries(chats.map(id => [`velmo.cache.chat.${id}`, JSON.stringify({ messages })])),
    'velmo.signed-links': JSON.stringify({ a: link }),
  }
}

/** Notes take the rest of the room, to the last character. */
const fill = (page: Page, kept: Record<string, string>) =>
  page.evaluate(
    ([key, kept]) => {
      for (const name of Object.keys(localStorage))
        if (/velmo\.(cache\.(?!owner)|signed-links)/.test(name)) localStorage.removeItem(name)
      Object.assign(localStorage, kept)
      let text = ''
      // Starts with pieces of 4,194,304 characters and halves the size whenever one no longer
      // fits, down to a single character. A failed setItem keeps the old value, so text always
      // equals what is stored.
      for (let size = 2 ** 22; size >= 1; size /= 2)
        try {
          for (;;) {
            localStorage.setItem(key, text + 'x'.repeat(size))
            text += 'x'.repeat(size)
          }
        } catch {
          // Full for this size.
        }
    },
    [`velmo.space.${ann.id}.doc.large`, kept] as const,
  )

const sessionIn = (page: Page) => page.evaluate(key => JSON.parse(localStorage.getItem(key)!), SESSION)

it.each([
  { name: 'in place of copies of the server’s data', kept: copies },
  { name: 'also where there are none', kept: () => ({}) },
])('what is written into a full storage survives a reload, $name', async ({ name, kept }) => {
  const page = await openOnline(server, await server.signIn('annie'), { path: `/chat/${chat}` })
  await writingIn(page).waitFor()
  await page.waitForTimeout(2000)
  await fill(page, kept())

  // Sending fails while reading goes on, so the message exists only in this page's storage.
  await page
    .context()
    .route('**/rest/v1/messages**', (route, request) =>
      request.method() === 'POST' ? route.abort() : route.continue(),
    )
  // Some 3000 characters, too many to slip into a small gap.
  const words = `${name} ${'and so on '.repeat(300)}`.trim()
  await writingIn(page).fill(`Unsent ${words}`)
  await page.keyboard.press('Enter')
  await page.getByText(`Unsent ${words}`).first().waitFor()
  await writingIn(page).fill(`Draft ${words}`)
  await page.waitForTimeout(1000)
  await page.reload()
  await expect.poll(() => writingIn(page).inputValue()).toBe(`Draft ${words}`)
  await page.getByText(`Unsent ${words}`).first().waitFor()
})

it('a session that has grown takes the place of copies', async () => {
  const page = await openOnline(server, await server.signIn('annie'), { path: `/chat/${chat}` })
  await writingIn(page).waitFor()
  const { user, ...session } = await sessionIn(page)
  // An expiry of 1 is long past, so the reload has to renew the session. The user is cut down to
  // an id, which makes the renewed session longer than the room it left.
  const ended = { ...session, user: { id: user.id }, expires_at: 1 }
  await fill(page, { ...copies(), [SESSION]: JSON.stringify(ended) })
  await page.reload()
  await expect.poll(async () => (await sessionIn(page)).expires_at).toBeGreaterThan(1)
  expect((await sessionIn(page)).user.email).toBe(user.email)
  await page.reload()
  await writingIn(page).waitFor()
})
