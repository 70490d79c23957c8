// @vitest-environment jsdom
import { act, useImperativeHandle } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts, loadStartLanguage } from '@/i18n/start'
import type { WebViewProps } from '@/lib/web-view'
import { BrowserPage } from './BrowserPage'

/**
 * Spread into the events below, which also report whether the view has history.
 */
const step = { canGoBack: false, canGoForward: false }
const start = 'https://www.example.com/'

let root: Root
/**
 * The props of the latest render; the tests call its events as a real web view would.
 */
let view: WebViewProps
/**
 * Grows by one source for each handle made, so its length tells how many views were started.
 */
let views: string[]
const ran = vi.fn()
const opened = vi.fn()

function View(props: WebViewProps) {
  view = props
  // With the source as dependency, an ordinary render makes no new handle and adds nothing to the
  // list.
  useImperativeHandle(props.ref, () => {
    views.push(props.source)
    return { goBack() {}, goForward() {}, reload() {}, stopLoading() {}, runScript: ran }
  }, [props.source])
  return null
}

const said = () => document.body.textContent ?? ''
const press = (name: string) =>
  act(async () => document.querySelector<HTMLElement>(`button[aria-label="${name}"]`)!.click())

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('open', opened)
  // Only Date is faked, so real timers still run. The clock starts far above zero because the last
  // handoff starts at 0, and the first one must find the gap already over.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 })
  views = []
  await loadStartLanguage()
  await loadAllTexts()
  const place = document.body.appendChild(document.createElement('div'))
  root = createRoot(place)
  await act(async () =>
    root.render(
      <I18nProvider>
        <BrowserPage url={start} View={View} />
      </I18nProvider>,
    ),
  )
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
  vi.clearAllMocks()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('says whose page it is, whatever the page calls itself', async () => {
  const load = (url: string, title: string) => act(async () => view.onLoaded({ ...step, url, title }))
  await load(start, 'The news')
  expect(said()).toMatch(/The news.*example\.com/)
  // A title that is itself an address is dropped, so the other host never reaches the heading.
  await load(start, 'https://bank.example/')
  expect(said()).not.toContain('bank')
  await load('http://example.org/', '')
  expect(said()).toContain('Not secure · example.org')
})

it('opens a new view after a failure at the start, and goes on in the old one later', async () => {
  const fail = (url: string, code = -1009) =>
    act(async () => view.onError({ domain: 'NSURLErrorDomain', code, url }))
  // A load that was called off is no failure, so the retry button must not appear.
  await fail(start, -999)
  expect(said()).not.toContain('Try again')
  // Nothing has loaded yet, so the retry has to mount a second view on the failed address, without
  // a script.
  await fail('https://example.com/first')
  await press('Try again')
  expect([views, ran.mock.calls]).toEqual([[start, 'https://example.com/first'], []])

  await act(async () => view.onLoaded({ ...step, url: start, title: '' }))
  // The quotes would end the string literal in the script early if the address weren't encoded as
  // JSON.
  const nasty = 'https://example.com/"+alert(1)+"'
  await fail(nasty)
  await press('Try again')
  expect(views).toHaveLength(2)
  expect(ran).toHaveBeenCalledWith(`window.location.href = ${JSON.stringify(nasty)}`)
})

it('lets no page open more than one other app at a time', () => {
  const go = (url: string) => view.onNavigation({ url, kind: 'other' })
  expect([go('https://example.org/'), go('javascript:alert(1)'), go('http://example.org/')]).toEqual([
    true,
    false,
    false,
  ])
  view.onDownload('https://example.org/file')
  expect(opened).toHaveBeenCalledTimes(1)
  // Exactly 1500 ms after the start the gap is over, since only less than that blocks. The http
  // download is refused for its scheme and doesn't use up the turn, so the https one makes the
  // second call.
  vi.setSystemTime(1_001_500)
  view.onDownload('http://example.org/file')
  view.onDownload('https://example.org/file')
  expect(opened).toHaveBeenCalledTimes(2)
})
