import type { BrowserContext, Page } from 'playwright-core'
import { openApp } from './app'

/** The screen in front; the covered ones stay in the page. */
export const front = (page: Page, route?: string) =>
  page.locator(`[data-phase]${route ? `[data-route="${route}"]` : ''}:not([inert])`)

export const inFront = (page: Page, selector: string) => front(page).locator(selector).first()

/** The page of samples with a button for every move; nothing slides, so that the test needn't wait. */
export async function openMoves(context?: BrowserContext) {
  const page = await openApp({ context, path: '/workspace?panel=moves' })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await inFront(page, 'text=Fifty chats').waitFor()
  return page
}

export const goBack = (page: Page) => inFront(page, '[aria-label="Back"]').click()

/** An address that leads to a route. */
export const pathOf = (route: string) =>
  route === '+not-found'
    ? '/no/such/page'
    : `/${route
        .replace('(tabs)/', '')
        .replace(/\[\w+\]/g, 'x')
        .replace(/(^|\/)index$/, '')}`
