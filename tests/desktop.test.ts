/*
 * Runs the built interface in the desktop shell and steers it from two sides: shell.page evaluates
 * text inside the page, shell.host runs a function in the host process, where control stands for
 * the system's dialogs and permissions. One prepared build serves all the tests, and launch starts
 * a shell from it for the test at hand. Two tests use an ordinary browser page dressed up as the
 * desktop instead. Nearly everything happens some time after it was asked for, so steps are joined
 * by until, which polls a condition.
 */
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { prepare, until } from '../desktop/host/launch'
import { root } from '../scripts/ensure.mjs'
import { closeApp, newPerson } from './support/app'
import { DESKTOP_URL, serveAsDesktop } from './support/desktop-page'
import { lockedBy } from './support/locked-by'

const web = `${root}build/app/web`

let built: Awaited<ReturnType<typeof prepare>>
beforeAll(async () => {
  built = await prepare({})
  cpSync(web, join(built.folder, 'app/web'), { recursive: true })
})
afterAll(async () => {
  built.remove()
  await closeApp()
})

/** It ends with its test: whatever opened the same profile next would end at once. */
async function launch(options: Parameters<typeof built.launch>[0]) {
  const shell = await built.launch(options)
  // Registered right after the start, so a test that fails midway still ends its shell.
  onTestFinished(shell.quit)
  return shell
}

test('the interface loads whole in the desktop shell, and a link opens a person in the running page, over a photo too', async () => {
  const run = await launch({ controlled: false, speed: 2, env: { VELMO_SMOKE: '1' } })
  expect(await run.exit).toBe(0)
  // With no marker in the output, '{}' is parsed and the next check fails with a readable
  // difference, where parsing undefined would throw.
  const report = JSON.parse(run.output().split('ЗАГРУЗИЛОСЬ ')[1] ?? '{}')
  expect(report).toMatchObject({ root: true, secure: true, fontErrors: [], csp: [] })
  expect(report.text).not.toBe('')

  const shell = await launch({ platform: 'win32' })
  await shell.loaded()
  await until(() => shell.page(`document.body.innerText !== ''`))
  await shell.page(`location.href = '/chats?chat=c-almaty'`)
  const viewer = () => shell.page(`document.querySelector('dialog[open][aria-label="Photo"]') !== null`)
  // click() returns undefined, so without "?? true" a successful click would look like a condition
  // not yet met, and would be repeated.
  await until(() => shell.page(`document.querySelector('button[aria-label="Photo"]').click() ?? true`))
  await until(viewer)
  // The counter is a global of this very document. A full load would take it away, so finding it
  // later at the new address proves that the page kept running. The final 0 is just a plain result
  // to hand back.
  await shell.page('counter = 0; setInterval(() => { counter++ }, 10); 0')
  const second = await launch({ platform: 'win32', args: ['velmo://u/abc_1'] })
  // The second start ends by itself with code 0, and its link shows up in the first window.
  expect(await second.exit).toBe(0)
  await until(() => shell.page(`location.pathname === '/u/abc_1' && counter > 0`))
  await until(async () => !(await viewer()))
})

test('no script gets hold of the page’s frames before the desktop window can stop them', async () => {
  const context = await newPerson()
  await serveAsDesktop(context)
  // Init scripts run before the page's own, so the accessors below see even the earliest read of
  // requestAnimationFrame.
  await context.addInitScript(() => {
    let frames = window.requestAnimationFrame
    const page = Object.assign(window, { readEarly: [] as string[], gated: false })
    // The window claims to be hidden and never reports a change, which keeps the gate shut for the
    // whole test.
    const bridge = { windowState: () => 'hidden' as const, onWindowState: () => () => {} }
    Object.defineProperties(window, {
      velmoDesktop: { value: bridge },
      requestAnimationFrame: {
        // Until something is assigned, each read leaves its stack behind, which names the script
        // that read. The real function is still given out, so the page works as usual.
        get() {
          if (!page.gated) page.readEarly.push(new Error().stack ?? '')
          return frames
        },
        // The first assignment is the gate being put in place. Reads after it get the gate and are
        // no longer noted.
        set(gate) {
          frames = gate
          page.gated = true
        },
      },
    })
  })
  const page = await context.newPage()
  await page.goto(DESKTOP_URL)
  // Not by frames, which stand still here.
  await page.waitForFunction(() => document.querySelector('#root')!.textContent !== '', null, {
    polling: 100,
  })
  // The browser's own handles are positive numbers, so a negative ticket can only have come from
  // the gate.
  const [early, gated, ticket] = await page.evaluate(() => {
    const { readEarly, gated } = window as unknown as { readEarly: string[]; gated: boolean }
    return [readEarly, gated, requestAnimationFrame(() => {})] as const
  })
  // The gate itself is the entry's; every other reader would stand in a file of its own.
  const readers = new Set(early.flatMap(stack => stack.match(/assets\/[^:]+/g) ?? []))
  // The pattern stops at the colon before the line number, so 'assets/a.js:1:20' and
  // 'assets/a.js:3:7' fold into one name. One name means one file read early; none at all would
  // fail as well.
  expect([readers.size, gated, ticket < 0]).toEqual([1, true, true])
  await context.close()
})

test('a reload in a protected chat leaves no window that can’t be shared any more', async () => {
  const shell = await launch({ platform: 'win32' })
  await shell.loaded()
  const hidden = () => shell.host(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.contentProtected)
  // An unprotected window is the starting point. Without waiting for it, the last check could not
  // tell a lifted protection from one never set.
  await until(async () => (await shell.page(`document.body.innerText !== ''`)) && !(await hidden()))
  await shell.page(`velmoDesktop.setContentProtection(true)`)
  await until(hidden)
  await shell.page(`location.reload()`)
  await until(async () => !(await hidden()))
})

test('who would lose what they typed by a reload is asked first, in the desktop app too', async () => {
  const shell = await launch({ platform: 'win32' })
  await shell.loaded()
  await until(() => shell.page(`document.body.innerText !== ''`))
  await shell.page(`location.href = '/new-channel'`)
  // Kept as text and evaluated anew at each use, so it finds the field that is visible at that
  // moment, even after a reload has replaced the element.
  const field = `[...document.querySelectorAll('textarea, input')].findLast(each => each.checkVisibility())`
  await until(() => shell.page(`${field}.focus() ?? true`))
  // Inserting text this way fires the input events of real typing; setting value alone would not
  // tell the page of a change.
  await shell.page(`document.execCommand('insertText', false, 'Likes long walks')`)
  // The host answers a dialog with the index of a button, so the label is looked up among the
  // buttons offered. The answer is set before the reload, since the question comes during it.
  const reload = (button: 'Cancel' | 'Leave') =>
    shell.host(({ control, BrowserWindow }, button) => {
      control.answer = ({ buttons }) => buttons!.indexOf(button)
      BrowserWindow.getAllWindows()[0]!.webContents.reload()
    }, button)
  // Gives the messages of all dialogs so far, which is why a length of 1 means that the first
  // question has come.
  const asked = () => shell.host(({ control }) => control.dialogs.map(({ message }) => message))

  await reload('Cancel')
  await until(async () => (await asked()).length === 1)
  // After "Cancel" the page has to be the old one, with the text still in its field.
  expect([await shell.page(`${field}.value`), await asked()]).toEqual([
    'Likes long walks',
    ['Leave without saving?'],
  ])
  // The same question, answered the other way: an empty field shows that the reload went through.
  await reload('Leave')
  await until(() => shell.page(`${field}.value === ''`))
})

test('the menu zooms the window, the settings say how far, and it stays so after a restart', async () => {
  // Gives the shell together with two views of the zoom: percent is what the settings page says,
  // factor is what the window really has.
  const open = async () => {
    const shell = await launch({ platform: 'win32' })
    await shell.loaded()
    await shell.page(`location.href = '/settings-data'`)
    const percent = () => shell.page(`/\\d+%/.exec(document.body.innerText)?.[0]`)
    const factor = () =>
      shell.host(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.webContents.getZoomFactor())
    await until(percent)
    return { ...shell, percent, factor }
  }
  const first = await open()
  expect([await first.percent(), await first.factor()]).toEqual(['100%', 1])
  await first.host(({ Menu, BrowserWindow }) => {
    const items = Menu.application!.items.flatMap(({ submenu }) => (Array.isArray(submenu) ? submenu : []))
    // Found by its shortcut, which does not depend on the language of the menu as a label would.
    const zoomIn = items.find(({ accelerator }) => accelerator === 'CmdOrCtrl+Plus')!
    zoomIn.click!(zoomIn as never, BrowserWindow.getAllWindows()[0] as never, {} as never)
  })
  await until(async () => (await first.percent()) === '110%')
  // The page sends nothing back: its own 110 % would be a little more.
  expect(await first.factor()).toBe(1.2 ** 0.5)
  // The clean-up calls quit once more when the test ends, so it has to bear a second call.
  await first.quit()

  const second = await open()
  // After a restart the factor comes from the remembered percentage, so it is exactly 1.1 and no
  // longer 1.0954.
  expect([await second.percent(), await second.factor()]).toEqual(['110%', 1.1])
})

test('Velmo speaks the system’s language, though the host has none of it and names its own first', async () => {
  const shell = await launch({ platform: 'win32', language: 'uz-Latn-UZ' })
  await shell.loaded()
  await until(() => shell.page(`document.body.innerText !== ''`))
  // The first value shows that the host still puts en-US first, so the page must have learnt of
  // Uzbek in some other way than from navigator.languages.
  expect(await shell.page(`[navigator.languages[0], document.documentElement.lang]`)).toEqual(['en-US', 'uz'])
})

test('“Undo” and “Redo” in the menu work in a note, which undoes by itself, and in a field', async () => {
  const shell = await launch({ platform: 'win32' })
  await shell.loaded()
  const choose = (label: string) =>
    shell.host(({ Menu, BrowserWindow }, label) => {
      // Items without a list below them add nothing, so this is a flat list of the entries one
      // level down.
      const items = Menu.application!.items.flatMap(({ submenu }) => (Array.isArray(submenu) ? submenu : []))
      const item = items.find(item => item.label === label)!
      item.click!(item as never, BrowserWindow.getAllWindows()[0] as never, {} as never)
    }, label)
  await shell.page(`location.href = '/space'`)
  await until(() =>
    shell.page(`[...document.querySelectorAll('button')].find(each =>
      /^New note/.test(each.ariaLabel ?? each.innerText)).click() ?? true`),
  )
  const note = `document.querySelector('[aria-label="Note text"]')`
  await until(() => shell.page(`${note}.focus() ?? true`))
  await shell.page(`document.execCommand('insertText', false, 'Bread')`)
  // The order matters: "Redo" has something to bring back only after "Undo" has emptied the note.
  for (const [label, words] of [
    ['Undo', ''],
    ['Redo', 'Bread'],
  ] as const) {
    await choose(label)
    await until(() => shell.page(`${note}.innerText.trim() === '${words}'`))
  }

  // An element's id is also a global of the page, so field below means the new input without a
  // query. Unlike the note, it relies on the browser's own undo.
  await shell.page(`
    document.body.append(Object.assign(document.createElement('input'), { id: 'field' }))
    field.focus()
    document.execCommand('insertText', false, 'Milk')`)
  for (const [label, words] of [
    ['Undo', ''],
    ['Redo', 'Milk'],
  ] as const) {
    await choose(label)
    await until(() => shell.page(`field.value === '${words}'`))
  }
})

/** A chat of the demo, in English. */
async function openChat(platform: NodeJS.Platform) {
  const shell = await launch({ platform })
  await shell.loaded()
  await until(() => shell.page(`document.body.innerText !== ''`))
  await shell.page(`location.href = '/chats?chat=c-aigerim'`)
  await until(() => shell.page(`document.querySelector('[aria-label="Voice message"]') !== null`))
  return shell
}

test('macOS asks for the microphone while a voice is held, which goes on by itself after the answer', async () => {
  const shell = await openChat('darwin')
  // The sides of a DOMRect are getters and would be lost on the way out of the page; toJSON turns
  // them into plain values.
  const { x, y, width, height } = await shell.page(
    `document.querySelector('[aria-label="Voice message"]').getBoundingClientRect().toJSON()`,
  )
  const middle = { x: x + width / 2, y: y + height / 2, button: 'left', clickCount: 1 }
  const mouse = (type: 'mousePressed' | 'mouseReleased') =>
    shell.host(
      async ({ BrowserWindow }, event) => {
        // Input sent through the debugger acts like a real mouse: the button stays down between
        // the two calls, as holding a voice message needs.
        const { debugger: channel } = BrowserWindow.getAllWindows()[0]!.webContents
        await channel.sendCommand('Input.dispatchMouseEvent', event)
      },
      { type, ...middle },
    )
  // Starts each round with nothing asked and nothing granted. The permission then hangs on a
  // promise whose resolver is put on the host's globalThis, where answer finds it. The button is
  // released before the answer comes, as it would be with a system dialog in front.
  const holdUntilAsked = async () => {
    await shell.host(({ control }) => {
      control.askedFor = []
      control.access = {}
      control.allows = () => new Promise(answer => Object.assign(globalThis, { answer }))
    })
    await mouse('mousePressed')
    await until(() => shell.host(({ control }) => control.askedFor.length === 1))
    // To answer, one lets go of the button.
    await mouse('mouseReleased')
  }
  const answer = (allowed: boolean) =>
    shell.host((_, allowed) => (globalThis as never as { answer(_: boolean): void }).answer(allowed), allowed)
  const timer = `document.querySelector('[role=timer]')?.innerText`

  await holdUntilAsked()
  await answer(false)
  // A refusal leads to a dialog with a hint, which has to be closed before the button can be held
  // again.
  await until(() => shell.page(`document.body.innerText.includes('in your system settings')`))
  await shell.page(`document.querySelector('dialog[open] button').click()`)
  await until(() => shell.page(`document.querySelector('dialog[open]') === null`))

  await holdUntilAsked()
  await answer(true)
  // Two seconds or more on the timer, with the button long released, show that the recording goes
  // on by itself. Without a timer the pattern is tried on 'undefined' and does not match.
  await until(() => shell.page(`/0:0[2-9]/.test(${timer})`))
  // The list was emptied at the start of the second round, so one entry means one question for
  // that recording.
  expect(await shell.host(({ control }) => control.askedFor)).toEqual(['microphone'])
})

test('a camera ends with its window, and what was taken is there when that is back', async () => {
  const shell = await openChat('win32')
  // Prepares three things in the page. Each track that getUserMedia gives is kept in tracks, so
  // its end can be seen later. A photo from toBlob is held back by half a second of busy waiting,
  // which leaves time to close the window first. And press clicks the last visible element of a
  // given name.
  await shell.page(`
    tracks = []
    const ask = navigator.mediaDevices.getUserMedia
    navigator.mediaDevices.getUserMedia = async function (wish) {
      const stream = await ask.call(this, wish)
      tracks.push(...stream.getTracks())
      return stream
    }
    const { toBlob } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.toBlob = function (done, ...wishes) {
      const keep = photo => {
        for (const end = Date.now() + 500; Date.now() < end; );
        done(photo)
      }
      toBlob.call(this, keep, ...wishes)
    }
    press = name => [...document.querySelectorAll('button, [role]')]
      .findLast(each => (each.ariaLabel || each.innerText.trim()) === name && each.checkVisibility()).click() ?? true
    0`)
  const press = (name: string) => until(() => shell.page(`press('${name}')`))
  const camera = `document.querySelector('dialog[open][aria-label="Photo"]')`
  const film = `${camera}?.querySelector('video')`
  const openCamera = async () => {
    await press('Attach')
    await press('Camera')
    // A width above 0 means that the camera's picture has arrived, not merely that the element
    // exists.
    await until(() => shell.page(`${film}.videoWidth > 0`))
  }
  const close = async () => {
    await shell.host(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.close())
    // The list is never emptied, so tracks of earlier openings have to be ended too.
    await until(() => shell.page(`tracks.every(({ readyState }) => readyState === 'ended')`), 3000)
  }
  const comeBack = () => shell.host(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.show())

  await openCamera()
  await press('Video')
  await press('Video')
  await until(() => shell.page(`${camera}.innerText.includes('0:01')`))
  await close()
  // A blob address is the finished recording, while the live picture comes through srcObject. A
  // readyState above 1 means there is a frame to show.
  await until(() => shell.page(`${film}.src.startsWith('blob:') && ${film}.readyState > 1`))
  // The film must not play to a closed window; it starts once the window is shown again.
  await until(() => shell.page(`${film}.paused`))
  await comeBack()
  await until(() => shell.page(`!${film}.paused`))
  await press('Try again')

  // After "Try again" the same element has to carry a live stream, hence the look at srcObject.
  await until(() => shell.page(`${film}.videoWidth > 0 && ${film}.srcObject !== null`))
  await press('Photo')
  // It closes while the photo comes.
  await new Promise(resolve => setTimeout(resolve, 200))
  await close()
  await until(() => shell.page(`${camera}.querySelector('img') !== null`))
  await comeBack()
  await press('Done')

  await openCamera()
  await close()
  // Nothing was taken this time, so there is nothing to come back to and the dialog goes too.
  await until(() => shell.page(`${camera} === null`))
})

test('on a Mac the camera’s X lies under the window’s own buttons', async () => {
  const context = await newPerson()
  await context.grantPermissions(['camera', 'microphone'])
  // The page has to find the user agent of a Mac from its first script on, so it is replaced
  // before anything loads.
  await context.addInitScript(() =>
    Object.defineProperty(navigator, 'userAgent', { value: 'Macintosh; Intel Mac OS X' }),
  )
  await serveAsDesktop(context)
  const page = await context.newPage()
  await page.goto(`${DESKTOP_URL}/chats?chat=c-aigerim`)
  await page.getByRole('button', { name: 'Attach', exact: true }).click()
  await page.getByRole('tab', { name: 'Camera' }).click()
  const exit = page.getByRole('dialog', { name: 'Photo' }).getByRole('button', { name: 'Cancel' })
  // y is the upper edge of the button, so a value of 35 would already fail.
  expect((await exit.boundingBox())!.y).toBeGreaterThanOrEqual(36)
  await context.close()
})

const STEP_MS = 25_000

test('a minimised window locks after its minute, one that only lost the focus never does', async () => {
  const shell = await launch({ platform: 'darwin' })
  // The next window would begin locked.
  onTestFinished(() => shell.page(`localStorage.clear()`))
  await shell.loaded()
  const covered = () => shell.page(`document.querySelector('[aria-label="Velmo is locked"]') !== null`)
  const locked = () => shell.page(`document.documentElement.hasAttribute('data-locked')`)
  // The lock settings are written straight into storage and take effect with the reload. The 60
  // given here is the minute that the three checks at the end probe from both sides.
  await shell.page(`
    for (const [key, text] of Object.entries(${JSON.stringify(lockedBy('1234', 60))})) localStorage.setItem(key, text)
    location.reload()`)
  await until(() => shell.page(`document.body.innerText.includes('Enter your passcode')`))
  for (const key of '1234') await shell.page(`dispatchEvent(new KeyboardEvent('keydown', { key: '${key}' }))`)
  await until(async () => !(await locked()))
  // From here on the page's clock stands still and moves by the leaps made below alone, so a
  // minute takes no minute. The seconds counter runs on real time and tells when the page's timers
  // have had a turn.
  await shell.page(`
    clock = Date.now()
    Date.now = () => clock
    seconds = 0
    setInterval(() => seconds++, 1000)
    0`)
  // Takes the window away, moves the page's clock on by ms, brings the window back and tells
  // whether it locked. 61 000 is made of leaps of 25 000, 25 000 and 11 000.
  const away = async (
    ms: number,
    [leave, comeBack]: readonly ['blur', 'focus'] | readonly ['minimize', 'restore'],
  ) => {
    await shell.host(({ BrowserWindow }, act) => BrowserWindow.getAllWindows()[0]![act](), leave)
    if (leave === 'minimize') await until(covered)
    // A longer leap in front of the person would be the sleep of the machine, which locks.
    for (let left = ms; left > 0; left -= STEP_MS) {
      // The counter is reset together with the leap, so two ticks counted afterwards lie after it.
      // Thus the page's own timers have had time to meet the new hour before the next leap.
      await shell.page(`seconds = 0; clock += ${Math.min(left, STEP_MS)}`)
      if (leave === 'blur') await until(() => shell.page(`seconds > 1`))
    }
    await shell.host(({ BrowserWindow }, act) => BrowserWindow.getAllWindows()[0]![act](), comeBack)
    // The cover may still be there for a moment after coming back. Only a lock or a lifted cover
    // is a final state that can be read.
    await until(async () => (await locked()) || !(await covered()))
    return locked()
  }
  // Losing the focus does not lock even past the minute. Minimised, 59 seconds are too few and
  // exactly 60 are enough.
  expect(await away(61_000, ['blur', 'focus'])).toBe(false)
  expect(await away(59_000, ['minimize', 'restore'])).toBe(false)
  expect(await away(60_000, ['minimize', 'restore'])).toBe(true)
})
