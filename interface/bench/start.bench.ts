/*
 * Measures the built app in a browser: the weight of a first visit, the time to its first paint,
 * and the time to open one screen. Each part opens its own pages through the test support, and
 * `measure` runs the parts one after another, so that none disturbs another's times. The app must
 * have been built before, since sizes and file names come from the build folder on disk. The
 * shared app is closed only after the last measurement.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { closeApp, newPerson, openApp } from '../../tests/support/app'
import { goBack, inFront, openMoves } from '../../tests/support/moves'

const FOLDER = new URL('../../build/app/web/', import.meta.url).pathname

/**
 * Sorts the given array in place. Of five values it takes index 2; the list may not be empty.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Gzipped bytes of the scripts, styles and pictures that a first visit asks for before its first picture. */
async function firstLoad() {
  const context = await newPerson()
  const sizes = new Map<string, number>()
  // Must listen before the app opens, or the first responses are missed. Sizes are kept by path,
  // so a file that is asked for twice counts once.
  context.on('response', response => {
    const path = new URL(response.url()).pathname
    if (/\.(js|css|jpg)$/.test(path)) sizes.set(path, gzipSync(readFileSync(join(FOLDER, path))).length)
  })
  const page = await openApp({ context })
  await page.waitForFunction(() => document.getElementById('root')?.childElementCount)
  const files = [...sizes.keys()]
  await context.close()
  return { bytes: [...sizes.values()].reduce((sum, size) => sum + size, 0), files }
}

/**
 * With `empty`, every request is answered by a tiny page, which shows what the browser alone
 * costs. `buffered` also hands over paints from before the observer existed, so nothing is lost by
 * asking after the page has opened.
 */
async function firstPaint(empty: boolean) {
  const times: number[] = []
  for (let run = 0; run < 5; run++) {
    const context = await newPerson()
    if (empty)
      await context.route('**/*', route =>
        route.fulfill({ contentType: 'text/html', body: '<!doctype html><title>Empty</title>.' }),
      )
    const page = await openApp({ context })
    times.push(
      await page.evaluate(
        () =>
          new Promise<number>(found =>
            new PerformanceObserver(list => found(list.getEntries()[0]!.startTime)).observe({
              type: 'paint',
              buffered: true,
            }),
          ),
      ),
    )
    await context.close()
  }
  return median(times)
}

/** From the press until the screen is drawn, without the slide: once with its file to load, then again. */
async function openScreen() {
  const page = await openMoves()
  const times: number[] = []
  for (let run = 0; run < 6; run++) {
    times.push(
      await inFront(page, '[data-open="licenses"]').evaluate(async button => {
        // The clock runs inside the page, so the trip between test and browser isn't counted. At
        // least one frame passes before the first look at the new screen.
        const start = performance.now()
        ;(button as HTMLElement).click()
        do await new Promise(requestAnimationFrame)
        while (!document.querySelector('[data-route="licenses"]:not([inert])'))
        return performance.now() - start
      }),
    )
    await goBack(page)
    await inFront(page, '[data-open="licenses"]').waitFor()
  }
  await page.context().close()
  // Six runs give one first opening and five later ones.
  const [first = 0, ...again] = times
  return { first, again: median(again) }
}

export default async function measure() {
  const { bytes, files } = await firstLoad()
  const dictionaries = files.filter(file => /\/(ru|en|kk|tg|uz|ky|ar|pt|fr|de|tr|fa)-/.test(file))
  const scenes = files.filter(file => /Scene|newyear/.test(file))
  const opened = await openScreen()
  const result = [
    { name: 'First load, gzip', value: bytes / 1024, unit: 'KB' },
    { name: 'Dictionaries in it', value: dictionaries.length, unit: '' },
    { name: 'Scenes and their pictures in it', value: scenes.length, unit: '' },
    { name: 'Built files in all', value: readdirSync(join(FOLDER, 'assets')).length, unit: '' },
    { name: 'First paint of an empty page', value: await firstPaint(true), unit: 'ms' },
    { name: 'First paint of Velmo', value: await firstPaint(false), unit: 'ms' },
    { name: 'Opening a screen for the first time', value: opened.first, unit: 'ms' },
    { name: 'Opening it again', value: opened.again, unit: 'ms' },
  ]
  await closeApp()
  return result
}
