// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type DialogRequest, setDialogHost } from '@/lib/dialogs'
import { Catcher } from '@/ui/crash/Catcher'
import { lazyScreen, lazySheet, lazyView } from './lazy-view'

/**
 * Each failed load rejects with this same error; the cases differ only in what `fetch` then
 * answers.
 */
const MISSING = new TypeError(
  'Failed to fetch dynamically imported module: http://localhost/assets/View-1.js',
)
/** What asking for the file itself brings: no answer without a line, a page where a newer build has taken it away. */
const answers = {
  'no line': () => Promise.reject(new TypeError('Failed to fetch')),
  'newer build': async () => new Response('', { headers: { 'Content-Type': 'text/html' } }),
}

type Props = { visible: boolean; onClose: () => void }
let loads: () => Promise<() => ReactNode>
/**
 * Looks `loads` up at each call, so a test can change the outcome after the view was made.
 */
const load = () => loads()
const there = async () => () => 'the view'
const missing = () => Promise.reject(MISSING)

let root: Root
let page: HTMLElement
let told: DialogRequest[]
/**
 * The words stand inside the boundary too: if the view throws, they vanish and only "broken" is
 * left.
 */
const draw = (view: ReactNode) =>
  act(async () => {
    root.render(
      <Catcher View={() => 'broken'}>
        <p>words, </p>
        {view}
      </Catcher>,
    )
  })
const settles = (text: string) => act(() => expect.poll(() => page.textContent).toBe(text))
const lineBack = () => act(async () => void dispatchEvent(new Event('online')))

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('fetch', answers['no line'])
  // React logs errors that a boundary catches.
  vi.spyOn(console, 'error').mockReturnValue()
  page = document.createElement('div')
  root = createRoot(page)
  loads = missing
  told = []
  setDialogHost(request => {
    told.push(request)
    return () => {}
  })
})
afterEach(async () => {
  await act(async () => root.unmount())
  setDialogHost(null)
  vi.restoreAllMocks()
})

it('what stands in the page leaves the rest alone without a line, and comes with it', async () => {
  const View = lazyView(load, () => 'soon')
  await draw(<View />)
  // Gives the failure time to arrive. The text is the same before it, so checking at once would
  // prove nothing.
  await act(() => new Promise(done => setTimeout(done, 20)))
  expect(page.textContent).toBe('words, soon')
  // Must come before the event, which sets off the next attempt.
  loads = there
  await lineBack()
  await settles('words, the view')
})

it('what was pressed closes and says why, and opens only at the next press', async () => {
  const Sheet = lazySheet<Props>(load)
  const close = vi.fn()
  const press = (visible: boolean) => draw(<Sheet visible={visible} onClose={close} />)
  // A closed sheet loads as well, but its failure closes nothing and tells nobody.
  await press(false)
  await act(() => new Promise(done => setTimeout(done, 20)))
  expect([close.mock.calls.length, told.length]).toEqual([0, 0])
  await press(true)
  await act(() => expect.poll(() => told).toHaveLength(1))
  expect(close).toHaveBeenCalledOnce()
  // `close` is a mock and changes no prop, so the test has to close the sheet itself.
  await press(false)
  loads = there
  await lineBack()
  // The loaded view ignores `visible`, so it would show here if it had been drawn.
  expect(page.textContent).toBe('words, ')
  await press(true)
  await settles('words, the view')
  expect(told).toHaveLength(1)
})

// A screen throws whatever the reason. A part or a sheet throws only when the line isn't to blame,
// hence the other answer for them.
it.each([
  ['a screen', 'no line', lazyScreen],
  ['a part', 'newer build', lazyView],
  ['a sheet', 'newer build', lazySheet],
] as const)('%s tells its boundary of: %s', async (_, why, kind) => {
  vi.stubGlobal('fetch', answers[why])
  const View =
    kind === lazySheet ? lazySheet<Props>(load) : kind === lazyView ? lazyView(load) : lazyScreen(load)
  // A sheet throws only while open, so it needs `visible` and a way to close.
  await draw(<View visible onClose={() => {}} />)
  await settles('broken')
})
