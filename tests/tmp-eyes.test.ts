/*
 * Takes a picture of each listed screen and sample panel in forced colours and lays them out on
 * sheets of six under `/tmp/eyes`, a folder that has to exist. It compares nothing: the sheets are
 * for looking at, and the list printed at the end gives their order.
 */
import { readdirSync } from 'node:fs'
import sharp from 'sharp'
import { test } from 'vitest'
import { newPerson, openApp } from './support/app'

const panels = readdirSync('interface/samples')
  .filter(n => n.endsWith('.tsx'))
  .map(n => n.replace('.tsx', ''))
const rest = [
  '/chats?chat=c-family',
  '/settings',
  '/appearance',
  '/browse',
  '/profile',
  '/tabs-edit',
  '/calls',
  '/people',
  '/settings-privacy',
  '/settings-notifications',
  '/settings-data',
  '/settings-chats',
  '/reactions',
  '/sounds',
  '/wallpaper',
  '/space',
  '/new-group',
  '/new-channel',
  '/person/p-aigerim',
  '/about/c-almaty',
  '/invite',
  '/sky',
  '/badge',
  '/bots',
  '/stats/c-velmo',
  '/manage/c-velmo',
  '/rights/c-family',
  '/passcode',
  '/j/Vyhodnye_v_gorah_subbota',
  '/start',
]
test('shots', async () => {
  const dark = process.env.DARK === '1'
  const all = [...rest, ...panels.map(p => `/workspace?panel=${p}`)]
  const context = await newPerson({ dark, width: 1000, height: 760 })
  const shots: { input: Buffer; left: number; top: number }[] = []
  let sheet = 0
  // `splice(0)` hands over all shots and empties the list at once, so the next sheet starts at its
  // first place.
  const flush = async () => {
    if (!shots.length) return
    await sharp({ create: { width: 2000, height: 1140, channels: 3, background: '#c0f' } })
      .composite(shots.splice(0))
      .png()
      .toFile(`/tmp/eyes/sheet-${dark ? 'd' : 'l'}-${String(sheet++).padStart(2, '0')}.png`)
  }
  const pages = await Promise.all([0, 1, 2].map(() => openApp({ path: '/404', context })))
  for (const page of pages) await page.emulateMedia({ forcedColors: 'active' })
  const base = new URL(pages[0]!.url()).origin
  // Three paths at a time, each on its own page. `Promise.all` keeps their order, whichever is
  // ready first.
  for (let at = 0; at < all.length; at += 3) {
    const got = await Promise.all(
      all.slice(at, at + 3).map(async (path, n) => {
        const page = pages[n]!
        // A path that fails to open doesn't end the run; whatever the page shows is taken.
        await page.goto(base + path).catch(() => {})
        await page.waitForTimeout(900)
        return sharp(await page.screenshot({ timeout: 10000 }))
          .resize(664, 504)
          .toBuffer()
      }),
    )
    for (const input of got) {
      // Three columns and two rows, with 3 pixels between: the fifth shot finds four in the list
      // and goes to left 667, top 507.
      shots.push({ input, left: 667 * (shots.length % 3), top: 507 * Math.floor(shots.length / 3) })
      if (shots.length === 6) await flush()
    }
  }
  // The last sheet may have fewer than six.
  await flush()
  console.log(all.join('\n'))
}, 400_000)
