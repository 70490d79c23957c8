/*
 * Answers what a browser context asks of the desktop shell's address with the built interface on
 * disk, so that no server has to run there.
 */
import { readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { root } from '../../scripts/ensure.mjs'

const types: Record<string, string> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.woff2': 'font/woff2',
}

/** Where the desktop shell serves the interface; `serveAsDesktop` does it in a plain browser. */
export const DESKTOP_URL = 'https://velmo.invalid'

export const serveAsDesktop = (context: BrowserContext) =>
  context.route(`${DESKTOP_URL}/**`, route => {
    const path = new URL(route.request().url()).pathname
    const contentType = types[extname(path)]
    // A path without a listed ending, such as `/chat/5`, gets `index.html` as `text/html`, so a
    // route of the app opens too.
    const body = readFileSync(join(root, 'build/app/web', contentType ? path : 'index.html'))
    return route.fulfill({ body, contentType: contentType ?? 'text/html' })
  })
