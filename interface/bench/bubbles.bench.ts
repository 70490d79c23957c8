/*
 * Has the bubbles panel of the workspace scroll its rows past five times and reports the quickest
 * script time and the elements that a row takes. The panel measures itself and prints JSON into
 * its `output`, which is read here after each press.
 */
import { closeApp, openApp } from '../../tests/support/app'

const RUNS = 5

/** What a thousand messages cost that come into view and leave it again. */
export default async function measure() {
  const page = await openApp({ path: '/workspace?panel=bubbles-passing' })
  const output = page.locator('output')
  const runs: { ms: number; elements: number }[] = []
  for (let run = 0; run < RUNS; run++) {
    // The text from before the press tells a new result from the old one.
    const before = await output.innerText()
    await page.getByRole('button', { name: 'Scroll past' }).click()
    await page.waitForFunction(last => document.querySelector('output')?.textContent !== last, before)
    runs.push(JSON.parse(await output.innerText()))
  }
  await closeApp()
  return [
    { name: '1,000 rows scrolled past, script', value: Math.min(...runs.map(({ ms }) => ms)), unit: 'ms' },
    { name: 'Elements a row', value: runs[0]!.elements, unit: '' },
  ]
}
