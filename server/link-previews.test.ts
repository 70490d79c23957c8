/*
 * Serves a small site on this machine and lets a test server read its pages through the
 * `link-preview` function. The site notes each path it is asked for, which shows when a card came
 * from the store and when its page was read again. One page can be switched from missing to
 * present, and the server's clock is moved to let a failure grow old. The last test calls
 * `openOutside` directly, with no address excepted.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { imageSize } from '../interface/src/lib/media/image-size'
import { openOutside } from './outside'
import { drawPicture } from './picture'
import { good, type Somebody, startTestServer, type TestServer } from './testing'

const day = 24 * 60 * 60 * 1000
const asked: string[] = []
let away = true

const html = (text: string) => ({ type: 'text/html', body: Buffer.from(text) })
const to = (location: string) => ({ location })

/**
 * Functions, so that `/late` looks at `away` when it is asked and the picture is drawn only on
 * request.
 */
const pages: Record<string, () => { type?: string; body?: Buffer; location?: string }> = {
  '/marked': () =>
    html(`<!doctype html><script>if (1 <meta>) "<title>no</title>"</script><title>Other</title>
      <meta content="A &gt; B &amp; ${'c'.repeat(400)}" property="og:title"><meta name=description content=" Two
      words ">
      <meta property="og:image" content="/a.png"><meta property="og:site_name" content="The Site">`),
  '/a.png': () => ({ type: 'image/png', body: drawPicture(1800, 1200, 200) }),
  // "Мир" in windows-1251.
  '/plain': () => ({
    type: 'text/html; charset=windows-1251',
    body: Buffer.concat([Buffer.from('<title>'), Buffer.from([0xcc, 0xe8, 0xf0]), Buffer.from('</title>')]),
  }),
  '/moved': () => to('/moved/again'),
  '/moved/again': () => to('/plain'),
  '/round': () => to('/round'),
  '/inside': () => to('http://127.0.0.1:1/'),
  '/silent': () => html('<p>Nothing</p>'),
  '/file': () => ({ type: 'application/pdf', body: Buffer.from('<title>File</title>') }),
  '/late': () => (away ? {} : html('<title>Back</title>')),
}

const site = createServer(({ url, headers }, answer) => {
  asked.push(url!)
  // A request that brings a cookie finds nothing, so a preview that sent one would come out null.
  const { type, body, location } = headers.cookie ? {} : (pages[url!]?.() ?? {})
  const about = { ...(type && { 'content-type': type }), ...(location && { location }) }
  answer.writeHead(location ? 302 : body ? 200 : 404, about).end(body)
})

let server: TestServer
let ann: Somebody
let origin: string
beforeAll(async () => {
  await new Promise<void>(done => site.listen(0, '127.0.0.1', done))
  // An address of this machine is refused unless it is named here, together with its port.
  const host = `127.0.0.1:${(site.address() as AddressInfo).port}`
  origin = `http://${host}`
  server = await startTestServer({ innerPages: [host] })
  ann = await server.join('annie')
})
// If the start failed there is no server to close, but the site still has to be.
afterAll(async () => {
  await server?.close()
  site.close()
})

const preview = async (path: string, { db }: Somebody = ann) =>
  (await good(db.functions.invoke('link-preview', { body: { url: origin + path } }))).preview

it('shows what a page says of itself, in its own letters', async () => {
  const marked = await preview('/marked')
  // 'A > B & ' is 8 characters, so 292 of the 400 letters fit into a title of 300. The title
  // inside the script must not be taken for one.
  expect(marked).toMatchObject({
    url: `${origin}/marked`,
    title: `A > B & ${'c'.repeat(292)}`,
    description: 'Two words',
    image_url: expect.stringMatching(/^[0-9a-f-]{36}\.webp$/),
    site_name: 'The Site',
    parser: 1,
  })
  const copy = ann.db.storage.from('link-pictures')
  const picture = await (await fetch(copy.getPublicUrl(marked.image_url).data.publicUrl)).arrayBuffer()
  // 1800 × 1200 shrinks to 1024 × 683, and the height is then cut to 576.
  expect(imageSize(new Uint8Array(picture))).toEqual({ width: 1024, height: 576 })
  // Whoever reads the link is known to the server alone, also with a card from before.
  expect(asked.filter(path => path === '/a.png')).toHaveLength(1)
  // Makes the card look like one that still points to the page's own picture. It then counts as
  // unknown, so the page is read again and the picture copied.
  await server.own(query => query('update link_previews set image_url = $1', [`${origin}/a.png`]))
  const stored = await good(ann.db.rpc('link_preview_cached', { p_url: marked.url }))
  expect(stored.url).toBe(null)
  expect((await preview('/marked')).image_url).toMatch(/\.webp$/)
  expect((await copy.upload('x.webp', new Blob(['x']))).error).toBeTruthy()
  expect(await preview('/moved')).toMatchObject({ title: 'Мир', site_name: '127.0.0.1', image_url: null })
  // In turn: a redirect without end, one to an address that isn't excepted, a page without title
  // or picture, a file that isn't HTML, and a 404. The path stands beside the result so that a
  // failure names it.
  for (const path of ['/round', '/inside', '/silent', '/file', '/nowhere'])
    expect([path, await preview(path)]).toEqual([path, null])
})

it('asks a page once for everybody, and one that failed again after a day', async () => {
  const bob = await server.join('bobby')
  const count = () => asked.filter(path => path === '/late').length
  // Both ask while nothing is kept yet, and the count below shows that they shared one request.
  expect(await Promise.all([preview('/late'), preview('/late', bob)])).toEqual([null, null])
  away = false
  expect([await preview('/late', bob), count()]).toEqual([null, 1])
  await server.advance(day)
  // A failure counts for less than a day, so after exactly one day the page is asked again, once
  // for both.
  expect([(await preview('/late')).title, (await preview('/late', bob)).title, count()]).toEqual([
    'Back',
    'Back',
    2,
  ])
  // With no tries left a kept card is still shown. `/plain` was reached only through `/moved` and
  // is kept under that address, so it would need a try.
  await server.limit('read_pages', 0)
  expect((await preview('/late')).title).toBe('Back')
  const { error } = await ann.db.functions.invoke('link-preview', { body: { url: `${origin}/plain` } })
  expect(error).toBeTruthy()
})

it('opens nothing but pages of the internet', async () => {
  const addresses = ['127.0.0.1', 'localhost', '[::1]', 'example.com:8080', 'me:secret@example.com']
  for (const address of [...addresses.map(host => `http://${host}/`), 'file:///etc/passwd'])
    await expect(openOutside(address, AbortSignal.timeout(5000), [])).rejects.toThrow(
      'not open to the internet',
    )
})
