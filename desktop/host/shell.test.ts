/*
 * Tests the built shell from end to end: prepare builds it once around a tiny page, and the tests
 * run it in separate processes. They reach it from two sides: shell.page evaluates text in the
 * page, and shell.host runs a function in the main process, where control records what the shell
 * did to the system. All launches share one folder, so stored data and downloads outlive a
 * process. Effects that cross processes are polled for with until.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { prepare, until } from './launch'

/**
 * The undeclared names become globals, which lets shell.page read them. The count grows while the
 * page runs and begins again at 0 after a reload, so it serves as a sign of life.
 */
const web = {
  'index.html': '<!doctype html><div id="root">Hello</div><script src="/page.js"></script>',
  'page.js': `
    count = 0
    downloads = []
    setInterval(() => { count++ }, 20)
    velmoDesktop.onDownload(event => downloads.push(event))
    velmoDesktop.onOpenPath(path => history.pushState(null, '', path))`,
}

let built: Awaited<ReturnType<typeof prepare>>
beforeAll(async () => {
  built = await prepare(web)
})
afterAll(() => built.remove())

test('a test run says whether the interface loads, and touches no other profile', async () => {
  // With controlled off the test can't steer this process; it ends by itself and is judged by its
  // exit code and the report in its output.
  const shell = await built.launch({ speed: 10, controlled: false, env: { VELMO_SMOKE: '1' } })
  expect(await shell.exit).toBe(0)
  // If the marker is missing, '{}' is parsed instead, and the test fails on the comparison rather
  // than on a parse error.
  const report = JSON.parse(shell.output().split('ЗАГРУЗИЛОСЬ ')[1] ?? '{}')
  expect(report).toMatchObject({
    root: true,
    text: 'Hello',
    secure: true,
    media: true,
    fontErrors: [],
    csp: [],
  })
})

describe('a running shell', () => {
  // Shared by the tests of this group and replaced by start, so whatever reads it at call time,
  // such as afterAll, gets the instance that is running now. What control has recorded adds up
  // from test to test.
  let shell: Awaited<ReturnType<typeof built.launch>>
  const start = async () => {
    shell = await built.launch({ platform: 'win32' })
    await shell.loaded()
  }
  beforeAll(start)
  afterAll(() => shell.quit())

  test('keeps what its page stored, and takes the link of a second launch into the running page', async () => {
    await shell.page(`localStorage.draft = 'half a word'`)
    // A quit and not a kill, so that the page's storage reaches the disk before the next start
    // reads the same profile.
    await shell.quit()
    await start()
    expect(await shell.page('localStorage.draft')).toBe('half a word')

    // Closing only hides the window, as the next line confirms; the page stays alive and can still
    // be asked.
    await shell.host(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.close())
    expect(await shell.page('velmoDesktop.windowState()')).toBe('hidden')
    const before = await shell.page('count')
    for (const link of ['velmo://u/abc_1', 'velmo://c/news']) {
      // The second process shares the profile folder of the first, and is expected to hand over
      // its link and end with 0.
      const second = await built.launch({ platform: 'win32', args: [link] })
      expect(await second.exit).toBe(0)
      await until(() => shell.page(`location.pathname === '${link.slice('velmo:/'.length)}'`))
    }
    // A reload would have begun again at 0, so a higher count speaks for a page that ran on
    // through both links.
    expect(await shell.page('count')).toBeGreaterThan(before)
    expect(await shell.page('velmoDesktop.windowState()')).toBe('shown')
  })

  test('gives the microphone to its page and to no frame inside it', async () => {
    const ask = `navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'granted', error => error.name)`
    expect(await shell.page(ask)).toBe('granted')
    const frame = `<script>${ask}.then(answer => parent.postMessage(answer, '*'))</script>`
    // frame.allow passes the microphone on as far as the browser's own policy goes, so the refusal
    // has to come from the permission gate. A blob document also has the origin of the page that
    // made it, so the origin alone doesn't tell the two apart.
    const answer = shell.page(`new Promise(resolve => {
      addEventListener('message', event => resolve(event.data), { once: true })
      const frame = document.createElement('iframe')
      frame.allow = 'microphone'
      frame.src = URL.createObjectURL(new Blob([${JSON.stringify(frame)}], { type: 'text/html' }))
      document.body.append(frame)
    })`)
    expect(await answer).toBe('NotAllowedError')
  })

  test('asks the system for nothing where it isn’t macOS', async () => {
    const known = shell.page(`navigator.permissions.query({ name: 'microphone' }).then(({ state }) => state)`)
    expect(await known).toBe('granted')
    // The stream isn't plain data that could be handed back, so the promise ends in 0.
    await shell.page('navigator.mediaDevices.getUserMedia({ audio: true, video: true }).then(() => 0)')
    // The shell plays 'win32' and both devices have been used by now, so an empty list shows that
    // no system prompt was called for.
    expect(await shell.host(({ control }) => control.askedFor)).toEqual([])
  })

  test('leaves the display on for the page, and keeps the clipboard from it', async () => {
    // Each promise is turned into a word before Promise.all sees it, so a refusal of one doesn't
    // hide the answer of the other.
    const answers =
      shell.page(`Promise.all([navigator.wakeLock.request('screen'), navigator.clipboard.readText()]
      .map(asked => asked.then(() => 'granted', error => error.name)))`)
    expect(await answers).toEqual(['granted', 'NotAllowedError'])
  })

  test('hands a pressed number to the system, and none that a frame opens', async () => {
    // The frame tries its number before it posts the message, and the page presses 'tel:1' only
    // after that message, so a wrongly opened 'tel:2' has had its chance to be recorded first.
    const frame = `<script>open('tel:2'); parent.postMessage('', '*')</script>`
    await shell.page(`new Promise(resolve => {
      addEventListener('message', resolve, { once: true })
      const frame = document.createElement('iframe')
      frame.src = URL.createObjectURL(new Blob([${JSON.stringify(frame)}], { type: 'text/html' }))
      document.body.append(frame)
    }).then(() => location.assign('tel:1'))`)
    const called = () => shell.host(({ control }) => control.opened.filter(each => each.startsWith('tel:')))
    await until(async () => (await called()).length)
    expect(await called()).toEqual(['tel:1'])
  })

  test('opens no pop-up: its address goes to the system’s browser', async () => {
    // The closing 0 keeps the result of open, a window or null, out of the answer.
    await shell.page(`open('https://example.org/a'); 0`)
    await until(() => shell.host(({ control }) => control.opened.includes('https://example.org/a')))
    // Targets are counted through the debugger, which also sees a page that the shell has no
    // window for. The count is polled, as a target may take a moment to go.
    const pages = () =>
      shell.host(async ({ BrowserWindow }) => {
        const { debugger: channel } = BrowserWindow.getAllWindows()[0]!.webContents
        const { targetInfos } = await channel.sendCommand('Target.getTargets')
        return targetInfos.filter((target: { type: string }) => target.type === 'page').length
      })
    await until(async () => (await pages()) === 1)
  })

  test('shares a screen only when one was chosen', async () => {
    // The second name is markup on purpose: the picker has to show it as text.
    await shell.host(({ control, nativeImage }) => {
      const picture = nativeImage.createFromPath('')
      const source = (id: string, name: string) => ({ id, name, thumbnail: picture, appIcon: null })
      control.sources = [source('screen:1', ''), source('window:2', '<img src=x onerror=alert(1)>')] as never
    })
    const share = async () => {
      // The page's promise stays open until someone chooses, so it isn't awaited; its outcome goes
      // into a global that is emptied first, or the second round would read the answer of the
      // first.
      await shell.page(`answer = ''; navigator.mediaDevices.getDisplayMedia({ video: true })
        .then(() => { answer = 'shared' }, error => { answer = error.name }); 0`)
      // Focus on 'cancel' shows that the picker is ready, and makes a plain Enter mean refusal.
      await until(() => inPicker(`document.activeElement.id === 'cancel'`))
    }
    // The picker is the second window. Until it exists the result is undefined, which until takes
    // as not yet.
    const inPicker = (expression: string) =>
      shell.host(
        ({ BrowserWindow }, code) => BrowserWindow.getAllWindows()[1]?.webContents.executeJavaScript(code),
        expression,
      )
    // The function travels as text and sees nothing of this scope, so the key is handed over as a
    // value. Code 13 and '\r' belong to Enter, the one key used here.
    const press = (key: string) =>
      shell.host(async ({ BrowserWindow }, key) => {
        const { debugger: channel } = BrowserWindow.getAllWindows()[1]!.webContents
        const stroke = { key, code: key, windowsVirtualKeyCode: 13, text: '\r' }
        // The window may be gone before the key is up.
        channel.sendCommand('Input.dispatchKeyEvent', { type: 'keyDown', ...stroke }).catch(() => {})
      }, key)
    // An empty answer is falsy, so this polls until the page has written an outcome.
    const answer = () => until(() => shell.page('answer'))

    await share()
    expect(
      await inPicker(`[...document.querySelectorAll('.tile')].map(tile => tile.innerText.trim())`),
    ).toEqual(['No preview\nScreen 1', 'No preview\n<img src=x onerror=alert(1)>'])
    // Neither source has a preview, so an img element could only come from the name being read as
    // markup.
    expect(await inPicker(`document.querySelectorAll('img').length`)).toBe(0)
    await press('Enter')
    expect(await answer()).toBe('AbortError')

    await share()
    await inPicker(`document.querySelector('.tile').focus()`)
    await press('Enter')
    expect(await answer()).toBe('shared')
  })
})

test('a file arrives whole over a line that breaks, and two of one name are both kept', async () => {
  // The pattern repeats after 251 bytes, so a piece of 70000 bytes lost or written twice shifts
  // the rest by 222 places and shows up in the comparison.
  const content = Buffer.from(Array.from({ length: 400_000 }, (_, i) => i % 251))
  // The film takes four requests: three are cut after at most 70000 bytes, and the fourth sends
  // the rest, from 210000 on if each piece arrived whole.
  let cuts = 3
  const asked: string[] = []
  const server = createServer((request, response) => {
    asked.push(request.url!)
    // 'bytes=70000-' gives 70000 and a 206 answer with the 330000 bytes that remain; without a
    // range it is 0 and 200.
    const start = Number(/bytes=(\d+)-/.exec(request.headers.range ?? '')?.[1] ?? 0)
    const name = request.url!.includes('broken') ? 'film.mkv' : 'report.pdf'
    response.writeHead(start > 0 ? 206 : 200, {
      'accept-ranges': 'bytes',
      'content-length': content.length - start,
      'content-disposition': `attachment; filename="${name}"`,
    })
    if (name === 'report.pdf' || cuts === 0) response.end(content.subarray(start))
    else {
      cuts -= 1
      // Destroying the connection only in the write's callback lets the piece go out first; the
      // client then sees fewer bytes than content-length promised.
      response.write(content.subarray(start, start + 70_000), () => response.destroy())
    }
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const hosts = { 'files.velmo.example': `http://127.0.0.1:${port}` }
  const shell = await built.launch({ platform: 'win32', hosts, speed: 6 })
  onTestFinished(shell.quit)
  await shell.loaded()

  // The page of a bot stands in a frame, and may open what it likes.
  const unasked = `<script>open('https://files.velmo.example/f/unasked'); parent.postMessage('', '*')</script>`
  await shell.page(`new Promise(resolve => {
    addEventListener('message', resolve, { once: true })
    const frame = document.createElement('iframe')
    frame.src = URL.createObjectURL(new Blob([${JSON.stringify(unasked)}], { type: 'text/html' }))
    document.body.append(frame)
  }).then(() => 0)`)
  // The server names both 'a' and 'b' report.pdf, which forces the clash, and 'broken' is the film
  // that gets cut.
  for (const file of ['a', 'b', 'broken'])
    await shell.page(`{
      const link = document.createElement('a')
      Object.assign(link, { href: 'https://files.velmo.example/f/${file}', target: '_blank', rel: 'noopener' })
      document.body.append(link)
      link.click()
    }`)
  // The comparison gives false until three downloads have ended, and then the list itself becomes
  // the result.
  const done = await until(async () => {
    const ended = await shell.page(`downloads.filter(event => event.state !== 'progressing')`)
    return ended.length === 3 && ended
  })
  const folder = join(built.folder, 'Downloads')
  // Downloads may end in any order, hence the sort; a space sorts before a dot, so 'report
  // (1).pdf' precedes 'report.pdf'.
  expect(done.map(({ path }: { path: string }) => path).sort()).toEqual(
    ['film.mkv', 'report (1).pdf', 'report.pdf'].map(name => join(folder, name)),
  )
  for (const { path } of done) expect(readFileSync(path).equals(content)).toBe(true)
  await until(() => shell.host(({ control }) => control.opened.length === 3))
  // Asked of the server at the very end, when a request by the frame would long have been noted.
  expect(asked.filter(url => url.includes('unasked'))).toEqual([])
})

test('a download that was cut with the shell has no whole name, and the next try makes it whole', async () => {
  const content = Buffer.alloc(300_000, 7)
  let cut = true
  const server = createServer((_, response) => {
    // No accept-ranges is sent, so the download doesn't count as resumable and the second try has
    // to begin at the first byte.
    response.writeHead(200, { 'content-length': content.length })
    // The response is left open after 100000 of 300000 bytes, which holds the download midway
    // until the shell is killed.
    if (cut) response.write(content.subarray(0, 100_000))
    else response.end(content)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // close alone would wait for connections still busy with an answer, such as one that was never
    // ended.
    server.closeAllConnections()
    server.close()
  })
  const { port } = server.address() as AddressInfo
  const hosts = { 'files.velmo.example': `http://127.0.0.1:${port}` }
  const folder = join(built.folder, 'Downloads')
  // Partial files and numbered copies begin with 'song' as well, so either would show up in the
  // comparisons below.
  const saved = () => readdirSync(folder).filter(name => /^song[^:]*$/.test(name))
  const load = async () => {
    const shell = await built.launch({ platform: 'win32', hosts })
    await shell.loaded()
    await shell.page(`{
      const link = document.createElement('a')
      Object.assign(link, { href: 'https://files.velmo.example/f/song.mp3', target: '_blank' })
      document.body.append(link)
      link.click()
    }`)
    return shell
  }
  const first = await load()
  // The exact size proves that the kill falls midway. While the file is missing statSync throws,
  // which until takes as not yet.
  await until(() => statSync(join(folder, 'song.mp3.part')).size === 100_000)
  // SIGKILL leaves the shell no chance to tidy up, and its exit is awaited before the folder is
  // read and the profile used again.
  first.kill()
  await first.exit
  expect(saved()).toEqual(['song.mp3.part'])

  cut = false
  const second = await load()
  onTestFinished(second.quit)
  const done = await until(() => second.page(`downloads.find(({ state }) => state === 'completed')`))
  expect(done).toMatchObject({ name: 'song.mp3', path: join(folder, 'song.mp3') })
  // A single name means that the '.part' file is gone and that no numbered copy was made beside
  // it.
  expect(saved()).toEqual(['song.mp3'])
  expect(readFileSync(done.path).equals(content)).toBe(true)
})

test('a page that hangs while nobody looks is brought back', async () => {
  const shell = await built.launch({ platform: 'win32', speed: 15 })
  onTestFinished(shell.quit)
  await shell.loaded()
  await shell.host(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.close())
  // The endless loop begins 50 ms later, so that this call can still return; the global marks the
  // old document.
  await shell.page(`before = true; setTimeout(() => { for (;;); }, 50); 0`)
  await until(() => shell.output().includes('страница упала, перезагружаю'))
  // A new document lacks the mark, and a count above 0 shows that its scripts are running.
  await until(() => shell.page(`typeof before === 'undefined' && count > 0`))
  // The window was hidden when the page hung, and bringing the page back must not show it.
  expect(await shell.page('velmoDesktop.windowState()')).toBe('hidden')
})
