// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isAtLeast, parseQuery, readInitData } from './reading'

type Posted = { eventType: string; eventData: Record<string, unknown> | null }

let posted: Posted[]
let app: any
/**
 * Stands in for the messenger. Being another object than `window`, it makes the page count as
 * framed, so messages are posted here.
 */
const parent = { postMessage: (text: string) => posted.push(JSON.parse(text)) }

/**
 * Delivers a message as the messenger would. A plain event has neither data nor source, so both
 * are put on it.
 */
const hear = (eventType: string, eventData: object | null = null, source: unknown = parent) => {
  const data = JSON.stringify({ eventType, eventData })
  window.dispatchEvent(Object.assign(new Event('message'), { data, source }))
}

/**
 * The modules do their work on import and look at `window.parent` then, so they must be loaded
 * afresh, after the stub and the fragment are set.
 */
async function load(fragment = '') {
  vi.resetModules()
  location.hash = fragment
  await import('./web-app')
  app = (window as any).Velmo.WebApp
}

const theme = encodeURIComponent(JSON.stringify({ bg_color: '#101010', text_color: '#ffffff' }))
/**
 * Encoded twice: the fragment is decoded first, and the launch data inside it are split and
 * decoded after that.
 */
const data = encodeURIComponent(`user=${encodeURIComponent('{"first_name":"Ann"}')}&auth_date=17&hash=x`)

beforeEach(() => {
  posted = []
  // The spy lets calls through and records them for the cleanup.
  vi.spyOn(window, 'addEventListener')
  vi.stubGlobal('parent', parent)
})
afterEach(() => {
  // Listeners of an earlier load would otherwise answer the next test's messages. This has to come
  // before the mocks are restored, which takes the record away.
  for (const [type, listener] of vi.mocked(window.addEventListener).mock.calls)
    window.removeEventListener(type, listener)
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  for (const name of ['__velmoWebApp', 'Velmo', 'Telegram']) delete (window as any)[name]
  sessionStorage.clear()
  localStorage.clear()
})

it('knows who looks and how the messenger looks, also after a link inside the page', async () => {
  await load(`tgWebAppData=${data}&tgWebAppThemeParams=${theme}`)
  const told = () => [app.initDataUnsafe, app.colorScheme]
  const wanted = [{ user: { first_name: 'Ann' }, auth_date: 17, hash: 'x' }, 'dark']
  expect(told()).toEqual(wanted)
  expect(posted.map(({ eventType }) => eventType)).toEqual([
    'web_app_request_theme',
    'web_app_request_viewport',
  ])
  const first = app
  // The mark on the window is still there, so nothing is installed and the object stays the same.
  await load('#elsewhere')
  expect(app).toBe(first)
  // Without the mark a new object is made. The fragment has no launch data now, so they come from
  // `sessionStorage`.
  delete (window as any).__velmoWebApp
  await load('#elsewhere')
  expect(app).not.toBe(first)
  expect(told()).toEqual(wanted)
})

it('gives an answer to the latest popup alone', async () => {
  await load()
  const said: unknown[] = []
  app.showPopup({ message: 'One' }, (id: unknown) => said.push(['one', id]))
  app.showConfirm('Two', (yes: boolean) => said.push(['two', yes]))
  expect(posted.at(-1)!.eventData!.buttons).toEqual([
    { id: 'ok', type: 'ok', text: '' },
    { id: '1', type: 'cancel', text: '' },
  ])
  // Comes from the page itself, not from its parent, and is ignored.
  hear('popup_closed', { button_id: 'ok' }, window)
  expect(said).toEqual([])
  // No button id means closed without a choice, which a confirmation reports as false. The
  // callback is used up by it, so the 'ok' that follows reaches nobody.
  hear('popup_closed', {})
  hear('popup_closed', { button_id: 'ok' })
  expect(said).toEqual([['two', false]])
})

it('keeps its main button, follows the theme, and survives an error in the page', async () => {
  // An error in a handler is thrown again from a timer; fake timers let the test catch it there.
  vi.useFakeTimers()
  await load()
  const heard: unknown[] = []
  app.onEvent('themeChanged', () => {
    throw new Error('of the page')
  })
  app.onEvent('themeChanged', function (this: unknown) {
    heard.push(this === app, app.colorScheme)
  })
  hear('theme_changed', { theme_params: { bg_color: '#000000' } })
  expect(heard).toEqual([true, 'dark'])
  expect(document.documentElement.style.getPropertyValue('--tg-theme-bg-color')).toBe('#000000')
  expect(() => vi.runAllTimers()).toThrow('of the page')
  vi.useRealTimers()

  // The empty color leaves the default in place, and the last message holds the state after both
  // calls.
  app.MainButton.setParams({ text: 'Pay', color: '', is_visible: true }).showProgress()
  expect(posted.at(-1)!.eventData).toEqual({
    is_visible: true,
    is_active: true,
    is_progress_visible: true,
    text: 'Pay',
    color: '#2B4EFF',
    text_color: '#FFFFFF',
  })
})

it('says so when the browser lets it store nothing, and starts all the same', async () => {
  const denied = {
    get() {
      throw new DOMException('Access is denied', 'SecurityError')
    },
  }
  const told = vi.fn()
  await load(`tgWebAppData=${data}`)
  app.CloudStorage.setItem('a', 1, told)
  app.CloudStorage.getItems(['a', 'b'], told)
  app.CloudStorage.getKeys(told)
  expect(told.mock.calls).toEqual([
    [null, true],
    [null, { a: '1', b: '' }],
    [null, ['a']],
  ])
  // The real storages are put back in `finally`, since the cleanup after each test clears them and
  // would throw too.
  const own = ['localStorage', 'sessionStorage'].map(
    name => [name, Object.getOwnPropertyDescriptor(globalThis, name)!] as const,
  )
  // Throws on reading the property itself, before any method of the storage is called.
  for (const [name] of own) Object.defineProperty(globalThis, name, { ...denied, configurable: true })
  try {
    delete (window as any).__velmoWebApp
    await load(`tgWebAppData=${data}`)
    expect(app.initDataUnsafe.user).toEqual({ first_name: 'Ann' })
    app.CloudStorage.getItem('a', told)
    expect(told).toHaveBeenLastCalledWith('STORAGE_FAILED')
  } finally {
    for (const [name, before] of own) Object.defineProperty(globalThis, name, before)
  }
})

it('reads queries, launch data and versions', () => {
  // A plus becomes a space in values but not in names, the last of two equal names wins, and a
  // lone % can't be decoded, so its pair is dropped.
  expect(parseQuery('#a+b=c+d&&x=1&x=2=3&bad=%&y')).toEqual({ 'a+b': 'c d', x: '2=3', y: '' })
  expect(readInitData('user=Ann&auth_date=soon')).toEqual({ user: 'Ann', auth_date: 0 })
  // Parts are compared as numbers, so 7.10 is above 7.2; a missing part is 0, so it is below
  // 7.10.1.
  expect(['7.2', '7.10', '7.10.1', '8'].map(wanted => isAtLeast('7.10', wanted))).toEqual([
    true,
    true,
    false,
    false,
  ])
})
