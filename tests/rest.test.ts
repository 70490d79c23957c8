/*
 * Checks that the app rests when it can: no endless animation runs out of sight, orbits pause
 * without a touch, and closed screens give their nodes back. `movesUnseen` runs inside the page,
 * which is why it carries its helpers within itself; the first test calls it for one path after
 * another and gathers the findings. The last test repeats one round through chats and menus and
 * compares the number of DOM nodes before and after.
 */
import { afterAll, expect, test } from 'vitest'
import { routeNames } from '../interface/src/router/routes'
import { closeApp, newPerson, openApp } from './support/app'
import { pathOf } from './support/moves'

afterAll(closeApp)

/** Goes there, then opens another screen over it, and names what moves without end where nobody can see it. */
async function movesUnseen(path: string) {
  // What fades in and out by itself is seen now and then.
  const isClear = (element: Element | null): boolean =>
    !element ||
    ((getComputedStyle(element).opacity !== '0' || element.getAnimations().length > 0) &&
      isClear(element.parentElement))
  const look = async () => {
    const onTheWay = '[data-phase]:not([data-phase="here"]), [aria-busy="true"]'
    // Waits before it looks for the first time, as a change of screen may not have begun yet, then
    // goes on until no screen is on its way or busy.
    do await new Promise(done => setTimeout(done, 200))
    while (document.querySelector(onTheWay))
    // Orbits rest when nobody touches the window.
    dispatchEvent(new PointerEvent('pointermove'))
    // An empty array drops the animation from the result, a string reports it. Left out are those
    // that are paused, that end, or that can be seen.
    return document.getAnimations().flatMap(({ playState, effect }) => {
      const { target } = effect as KeyframeEffect
      const endless = effect!.getTiming().iterations === Number.POSITIVE_INFINITY
      if (playState !== 'running' || !endless || !target) return []
      const { top, left, bottom, right } = target.getBoundingClientRect()
      // A partly visible element counts as in the window. In one 4000 high, an element whose top
      // is at 4100 is outside, and its endless animation is reported.
      const inWindow = bottom > 0 && right > 0 && top < innerHeight && left < innerWidth
      if (inWindow && target.checkVisibility({ visibilityProperty: true }) && isClear(target)) return []
      return `${target.closest('[data-route]')?.getAttribute('data-route')}: ${target.getAttribute('class')}`
    })
  }
  history.pushState(null, '', path)
  dispatchEvent(new PopStateEvent('popstate', { state: null }))
  const alone = await look()
  // `window.open` is the app's own way to open a path here, put there by the bridge in the test
  // below. The new screen covers the first, whose animations should now rest.
  window.open('/u/somebody')
  return [...alone, ...(await look())]
}

test('nothing moves where nobody can see it, on any screen', async () => {
  // So high that all samples are in view.
  const context = await newPerson({ height: 4000 })
  await context.addInitScript(() => {
    // Keeps the function that the app passes to `onOpenPath`, so that `movesUnseen` can call it
    // from inside the page.
    const bridge = { onOpenPath: (open: (path: string) => void) => Object.assign(window, { open }) }
    Object.assign(window, { velmoDesktop: bridge })
  })
  const page = await openApp({ context, path: '/chats' })
  await page.getByRole('button', { name: 'Семья' }).first().waitFor()
  const unseen: Record<string, string[]> = {}
  for (const path of ['/chats?chat=c-family', '/workspace?panel=brand', ...routeNames.map(pathOf)]) {
    const found = await page.evaluate(movesUnseen, path)
    // The page is looked at twice, alone and covered, so the same animation can turn up twice.
    if (found.length) unseen[path] = [...new Set(found)]
  }
  expect(unseen).toEqual({})
})

test('orbits rest while nobody touches the window, and go on with the first move', async () => {
  const page = await openApp({ path: '/chats?chat=c-family' })
  const turning = () => document.getAnimations().some(({ playState }) => playState === 'running')
  await page.mouse.move(400, 400)
  await page.waitForFunction(turning)
  await page.waitForFunction(() => document.getAnimations().every(({ playState }) => playState === 'paused'))
  await page.mouse.move(410, 400)
  await page.waitForFunction(turning)
})

test('of what was open nothing stays behind, however long the day', async () => {
  const page = await openApp({ path: '/chats' })
  const devtools = await page.context().newCDPSession(page)
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
  const row = (name: RegExp) => page.getByRole('region', { name: 'Chats' }).getByRole('button', { name })
  const close = async () => {
    await page.keyboard.press('Escape')
    // Waits for the closing to finish; a menu still fading out would be in the way of the next
    // click.
    await page.locator('[aria-modal="true"], [role="menu"]').first().waitFor({ state: 'detached' })
  }
  async function goRound() {
    await row(/^Айгерим/).click()
    await page.locator('article').last().click({ button: 'right' })
    await close()
    await button('More').click()
    await close()
    await row(/^Семья/).click()
    await button(/^Семья ,/).click()
    await button('Back').click()
    await row(/^Айгерим/).click({ button: 'right' })
    await close()
  }
  async function nodes() {
    // Nodes taken out of the page are counted until they are collected, so this has to come first.
    await devtools.send('HeapProfiler.collectGarbage')
    return (await devtools.send('Memory.getDOMCounters')).nodes
  }
  // The first rounds load code and fill caches, which is growth that happens once, so they stay
  // out of the measure.
  for (let i = 0; i < 3; i++) await goRound()
  const before = await nodes()
  for (let i = 0; i < 6; i++) await goRound()
  // Over six rounds this allows fewer than 100 nodes a round; a screen left behind each time would
  // soon exceed it.
  expect((await nodes()) - before).toBeLessThan(600)
})
