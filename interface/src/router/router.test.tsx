// @vitest-environment jsdom
import { act, useCallback, useRef } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { setAppMotionOff } from '@/theme/motion'
import { type BackStep, goBack, useCloseOnBack, useEscapeSteps } from './back'
import { startScreens } from './cards'
import {
  BesideContext,
  catchBack,
  router,
  stack,
  useFocusEffect,
  useLeaveGuard,
  usePathname,
  usePlace,
  useSegments,
  useTabPress,
} from './router'
import { type Href, routeNames } from './routes'
import { ScreenStack } from './screen-stack'
import { TAB_SHELL } from './screens'
import { TabScreens } from './tab-screens'

/**
 * Every screen writes into this one list. `taken` empties it as it answers, so each check sees
 * only what came since the last one.
 */
const log: string[] = []
const taken = () => log.splice(0)
/**
 * Read while a screen renders, so a test sets these before it pushes the screen that shall use
 * them.
 */
let steps: BackStep[] = []
let onLeave: ((leave: () => void) => void) | null = null
let keepsTab = false

/**
 * A component of its own, because the guard reads `BesideContext` from above: in `Screen` itself
 * it would miss the provider that `Screen` renders.
 */
function Asking() {
  useLeaveGuard(onLeave)
  return null
}

/**
 * Stands in for every route. The `id` parameter, or else the route name, marks its log entries and
 * its field; `asks` and `menu` switch on a guard and a menu.
 */
function Screen() {
  const { route, params } = usePlace()
  const { id = route } = params
  const zone = useRef<HTMLDivElement>(null)
  // The effect changes only with `id`; a new function on each render would log "out" and "in"
  // without any move.
  useFocusEffect(
    useCallback(() => {
      log.push(`${id} in`)
      return () => void log.push(`${id} out`)
    }, [id]),
  )
  useEscapeSteps(steps, true, zone)
  useCloseOnBack(id === 'menu', () => log.push('menu closed'))
  useTabPress(event => keepsTab && event.preventDefault())
  return (
    <div ref={zone}>
      <input id={`${id}`} />
      <BesideContext value={params.chat !== undefined}>{id === 'asks' && <Asking />}</BesideContext>
    </div>
  )
}

const Place = () => <output>{`${usePathname()} ${useSegments().join(' ')}`}</output>

const place = () => document.querySelector('output')?.textContent
const move = (run: () => void) => act(async () => run())
/**
 * The browser's history answers later, so this polls. `at` holds path and segments, as in "/chat/1
 * chat [id]"; its first word must be the whole address, so a query left behind fails.
 */
const arrive = (at: string) =>
  act(() => expect.poll(() => [place(), location.pathname + location.search]).toEqual([at, at.split(' ')[0]]))

let root: Root

beforeAll(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  setAppMotionOff(true)
  const load = async () => ({ default: Screen })
  const table = Object.fromEntries(routeNames.map(route => [route, load]))
  startScreens(
    { ...table, [TAB_SHELL]: async () => ({ default: TabScreens }) },
    { Boundary: ({ children }) => children, Coming: () => 'coming' },
  )
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await move(() => root.render([<Place key="place" />, <ScreenStack key="stack" />]))
})
// `reset` asks no guard, so one left by an earlier test can't block it. What the reset itself logs
// is thrown away.
beforeEach(async () => {
  await move(() => router.reset('/(tabs)/chats'))
  taken()
})
afterAll(() => act(() => root.unmount()))

test('screens hear when they come to the front and when they are covered', async () => {
  await move(() => router.push('/chat/1'))
  expect(taken()).toEqual(['(tabs)/chats out', '1 in'])
  expect(place()).toBe('/chat/1 chat [id]')
  await move(() => router.push('/chat/2'))
  await move(() => router.back())
  expect(taken()).toEqual(['1 out', '2 in', '2 out', '1 in'])
  await arrive('/chat/1 chat [id]')
})

// From the chats, two pushes and two `back` lead to the chats again, then the person opens. One
// browser Back must therefore reach the chats, with no entry left from the chats passed through.
test('several moves in one turn end in one place, in the page and in the address', async () => {
  await move(() => {
    router.push('/chat/1')
    router.push('/chat/2')
    router.back()
    router.back()
    router.push({ pathname: '/person/[id]', params: { id: '3', from: '1' } })
    router.setParams({ from: undefined })
  })
  await arrive('/person/3 person [id]')
  await move(() => history.back())
  await arrive('/chats (tabs) chats')
})

test('without anything to go back to, a fallback takes the place', async () => {
  await move(() => router.reset('/chat/1'))
  await move(() => goBack('/sounds'))
  await arrive('/sounds sounds')
  await move(() => goBack())
  await arrive('/chats (tabs) chats')
})

// The press is a cancelable event named after the tab. `preventDefault` makes `dispatchEvent`
// answer false, and `showTab` isn't called. The listener reads `keepsTab` at the press, so
// changing it needs no new render.
test('a tab may use the press on it for itself', async () => {
  keepsTab = true
  await move(() => router.push('/(tabs)/people'))
  await move(() => router.pressTab('(tabs)/chats'))
  expect(place()).toBe('/people (tabs) people')
  keepsTab = false
  await move(() => router.pressTab('(tabs)/chats'))
  expect(place()).toBe('/chats (tabs) chats')
})

test('a tab comes back with what it was opened with', async () => {
  await move(() => router.push({ pathname: '/(tabs)/chats', params: { open: '7' } }))
  await move(() => router.push('/(tabs)/people'))
  await move(() => router.pressTab('(tabs)/chats'))
  expect(location.search).toBe('?open=7')
})

test('a screen that asks before it goes holds back every way out', async () => {
  let leave = () => {}
  let asked = 0
  onLeave = agree => {
    asked += 1
    leave = agree
  }
  // The stack is chats, then asks. Each of the three ways out would drop the asking screen, so the
  // guard is called three times, and nothing moves while nobody agrees.
  await move(() => router.push('/secret/asks'))
  await move(() => router.back())
  await move(() => router.replace('/sounds'))
  await move(() => history.back())
  await act(() => expect.poll(() => asked).toBe(3))
  await arrive('/secret/asks secret [id]')
  // Opening and closing a chat above the asking screen loses nothing, so the count stays at 3. The
  // last `leave` still works afterwards, since the same screen is in front again.
  await move(() => router.push('/chat/1'))
  await move(() => router.back())
  expect(asked).toBe(3)
  await move(() => leave())
  await arrive('/chats (tabs) chats')
})

test('a tab is asked before another chat takes its place, however other tabs end; whoever agrees late stays elsewhere', async () => {
  const leaves: (() => void)[] = []
  onLeave = agree => leaves.push(agree)
  const tab = (name: string, chat: object = {}) =>
    ({ pathname: `/(tabs)/${name}`, params: { id: 'asks', ...chat } }) as unknown as Href
  await move(() => router.reset(tab('chats')))
  // What stands in the list stays there.
  await move(() => router.setParams({ chat: '7' }))
  expect([leaves.length, location.search]).toEqual([0, '?id=asks&chat=7'])
  await move(() => router.push(tab('browse', { chat: '1' })))
  await move(() => router.push('/(tabs)/browse'))
  await move(() => router.push(tab('chats')))
  expect([leaves.length, location.search]).toEqual([0, '?id=asks&chat=7'])
  // Now chat 7 would be lost to 8, so the guard is asked, and the address keeps 7 until
  // `leaves[0]` runs.
  await move(() => router.setParams({ chat: '8' }, 'push'))
  expect([leaves.length, location.search]).toEqual([1, '?id=asks&chat=7'])
  await move(() => leaves[0]!())
  expect(location.search).toBe('?id=asks&chat=8')
  await move(() => history.back())
  await act(() => expect.poll(() => leaves).toHaveLength(2))
  await act(() => expect.poll(() => location.search).toBe('?id=asks&chat=8'))
  // The second question came from Back, which would have put 7 in the place of 8. With the sounds
  // in front, the key on top is no longer the one asked about, so agreeing does nothing.
  await move(() => router.push('/sounds'))
  await move(() => leaves[1]!())
  await arrive('/sounds sounds')
  onLeave = null
})

test('a refused Back stays on the screen, however much was open before; a reset asks nobody', async () => {
  let asked = 0
  onLeave = () => {
    asked += 1
  }
  for (let id = 0; id < 60; id++)
    await move(() => router.push({ pathname: '/chat/[id]', params: { id: `${id}` } }))
  await move(() => router.push('/secret/asks'))
  await move(() => history.back())
  await act(() => expect.poll(() => asked).toBe(1))
  await arrive('/secret/asks secret [id]')
  await move(() => router.reset('/'))
  // The start has no segments, so only the space follows its path. `asked` stays at 1 because
  // `reset` settles without looking for guards.
  expect([place(), asked]).toEqual(['/ ', 1])
  onLeave = null
})

test('Back closes what lies over the page, and nothing else', async () => {
  await move(() => router.push('/chat/1'))
  let layers = 1
  // The first Back finds 1 > 0 and is caught, leaving 0; the second finds 0 > 0 false and goes on
  // to the chats.
  const stop = catchBack(() => layers-- > 0)
  await move(() => history.back())
  await act(() => expect.poll(() => layers).toBe(0))
  await arrive('/chat/1 chat [id]')
  await move(() => history.back())
  await arrive('/chats (tabs) chats')
  stop()
})

test('Back reaches no menu that something lies over: another screen, or the lock', async () => {
  await move(() => router.push('/chat/menu'))
  await move(() => router.push('/chat/1'))
  taken()
  await move(() => history.back())
  await arrive('/chat/menu chat [id]')
  expect(taken()).not.toContain('menu closed')

  // The lock came last and is asked first; its true ends the search before the menu is reached. It
  // catches every Back until `unlock` runs, also in later tests.
  const lock = vi.fn(() => true)
  const unlock = catchBack(lock)
  await move(() => history.back())
  await act(() => expect.poll(() => lock).toHaveBeenCalled())
  expect(taken()).toEqual([])
  unlock()
  await move(() => history.back())
  await act(() => expect.poll(taken).toEqual(['menu closed']))
  await arrive('/chat/menu chat [id]')
})

/**
 * Listeners run before `dispatchEvent` returns, so the answer tells at once whether somebody took
 * the key. Without `cancelable` it would be false every time.
 */
const pressEscape = (target: Element | null, more = {}) => {
  const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true, ...more })
  target?.dispatchEvent(event)
  return event.defaultPrevented
}

test('Escape undoes one level of the screen in front', async () => {
  const ran: string[] = []
  const step = (name: string, handles: boolean) => () => {
    ran.push(name)
    return handles
  }
  // A step that answers false passes the key on, and the first true ends the search: "closed" and
  // "open" run, "never" doesn't.
  steps = [step('closed', false), step('open', true), step('never', true)]
  await move(() => router.push('/chat/1'))
  expect(pressEscape(document.body)).toBe(true)
  expect(ran.splice(0)).toEqual(['closed', 'open'])

  const field = document.getElementById('1')
  const foreign = document.body.appendChild(document.createElement('textarea'))
  expect(pressEscape(field)).toBe(true)
  // Emptied here, so the last check proves that none of the four refused presses ran a step.
  ran.length = 0
  expect(pressEscape(foreign)).toBe(false)
  expect(pressEscape(document.body, { repeat: true })).toBe(false)
  expect(pressEscape(document.body, { isComposing: true })).toBe(false)
  foreign.setAttribute('aria-modal', 'true')
  expect(pressEscape(document.body)).toBe(false)
  foreign.remove()
  expect(ran).toEqual([])
})

test('a screen that lasts goes on beneath whatever closes it, comes up as it was, and closes no other', async () => {
  await move(() => router.push('/call/7'))
  const field = document.getElementById('7')
  // The key finds the screen wherever it is kept. The same field element later proves that the
  // screen was never mounted anew, which comparing ids alone wouldn't show.
  const key = stack.get().at(-1)!.key
  const end = router.letLast(key)
  await move(() => router.showTab('(tabs)/people'))
  await move(() => router.push('/chat/1'))
  expect([place(), document.getElementById('7')]).toEqual(['/chat/1 chat [id]', field])
  await move(() => router.bringUp(key))
  expect(place()).toBe('/call/7 call [id]')
  // This closes the call, but as a lasting screen it moves beneath instead of ending. `canGoBack`
  // counts only the stack, so the call there adds no step.
  await move(() => router.back())
  expect([place(), document.getElementById('7')]).toEqual(['/chat/1 chat [id]', field])
  // Whatever is beneath is nothing to go back to.
  await move(() => router.back())
  expect(router.canGoBack()).toBe(false)

  // Ending the promise removes nothing by itself; `close` then takes the call from beneath, and
  // the tab in front stays.
  end()
  await move(() => router.close(key))
  expect([place(), document.getElementById('7')]).toEqual(['/people (tabs) people', null])
})
