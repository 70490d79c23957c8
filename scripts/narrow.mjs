// node scripts/narrow.mjs [LANGUAGE…]   lists the texts that a window of 420 × 800 cuts off where the English ones fit,
// and those of Arabic and Persian that are read from the left. It walks over all screens and samples of the built demo.
import { readdirSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { runnerImport } from 'vite'
import { textsOf } from './dictionary/texts.mjs'
import { ensureChromium, findChromium, root } from './ensure.mjs'
import { serve } from './serve.mjs'

const alias = { '@': `${root}interface/src` }
const importModule = async path =>
  (await runnerImport(root + path, { configFile: false, resolve: { alias } })).module

const { routeNames } = await importModule('interface/src/router/routes.ts')
/**
 * Only modules with a name of two letters count as languages. English is left out by default,
 * since the others are measured against it.
 */
const all = readdirSync(`${root}interface/src/i18n`).flatMap(name => name.match(/^(..)\.ts$/)?.[1] ?? [])
const languages = process.argv.length > 2 ? process.argv.slice(2) : all.filter(code => code !== 'en')

/** What the demo has under a route's parameter; of chats a group, a channel and a person. */
const known = {
  '[handle]': ['vkusno_ryadom'],
  '[author]': ['p-aigerim'],
  '[game]': ['pong', 'chess', 'durak'],
  '[token]': ['x'],
  '[post]': ['1'],
  'u/[id]': ['u/aigerim'],
  'person/[id]': ['person/p-aigerim'],
  'bots/[id]': ['bots/p-demobot'],
  '[id]': ['c-product', 'c-velmo', 'c-aigerim'],
}

function addressesOf(route) {
  // The first part that matches wins, so the bare [id] has to stay last: before u/[id] it would
  // turn that route into /u/c-product. The recursion fills any further parameters, and each value
  // gives an address of its own.
  const name = Object.keys(known).find(part => route.includes(part))
  return name ? known[name].flatMap(value => addressesOf(route.replace(name, value))) : [`/${route}`]
}

/**
 * The two routes left out are visited below by addresses of their own. A route such as
 * (tabs)/index shrinks to nothing here and so becomes "/".
 */
const screens = routeNames
  .filter(route => route !== 'workspace' && route !== '+not-found')
  .map(route => route.replace('(tabs)/', '').replace(/(^|\/)index$/, ''))
  .flatMap(addressesOf)
const samples = readdirSync(`${root}interface/samples`)
  .filter(name => name.endsWith('.tsx'))
  .map(name => `/workspace?panel=${name.slice(0, -4)}`)
const addresses = [...new Set([...screens, '/no/such/place']), ...samples]

ensureChromium()
const server = await serve()
const browser = await chromium.launch({ executablePath: findChromium() })

const english = await walk('en')
/** What people have written is the same in every language, also behind "Photo · ". */
const written = new Set(
  [...english.values()].flatMap(({ texts }) => texts.flatMap(text => text.split(' · '))),
)
/**
 * Parts of up to 20 signs are not excused, as a short label may well read the same in both
 * languages and still be cut off.
 */
const isWritten = text => text.split(' · ').some(part => part.length > 20 && written.has(part))
let found = 0
for (const code of languages) {
  // Looks up a name by the text on the screen. Where two names share a text the later one is told,
  // and a text with its placeholders filled in isn't found and shows as "?".
  const names = new Map([...(await textsOf(code))].map(([name, text]) => [text, name]))
  const told = new Set()
  for (const [address, { faults }] of await walk(code)) {
    // Places are compared within one address only, so a fault is dropped where the English screen
    // has one at the same spot, whatever its kind.
    const cutInEnglish = new Set(english.get(address).faults.map(each => each.place))
    for (const { text, place, fault } of faults) {
      // The same text with the same fault is told once per language, with the first address where
      // it was met.
      if (isWritten(text) || cutInEnglish.has(place) || told.has(text + fault)) continue
      told.add(text + fault)
      found++
      console.log(`${code}  ${fault}  ${names.get(text) ?? '?'}  "${text}"  ${address}`)
    }
  }
}
await browser.close()
await server.close()
process.exit(found ? 1 : 0)

/** By address, all texts and those with a fault. */
async function walk(code) {
  const context = await browser.newContext({ viewport: { width: 420, height: 800 }, reducedMotion: 'reduce' })
  await context.addInitScript(language => {
    // The script runs in frames inside the page too; only the page itself sets the language.
    if (window !== top) return
    localStorage.setItem('velmo.language', language)
    localStorage.setItem('velmo.language.chosen', '1')
  }, code)
  const seen = new Map()
  const waiting = [...addresses]
  // Four pages share one queue. Taking an address from it involves no waiting, so no two pages get
  // the same one. Each page loads the app once and then moves on inside it.
  const next = async () => {
    const page = await context.newPage()
    await page.goto(server.url)
    for (let address = waiting.shift(); address; address = waiting.shift())
      seen.set(address, await page.evaluate(readScreen, address))
  }
  await Promise.all([next(), next(), next(), next()])
  await context.close()
  return seen
}

/** Runs in the page: goes to the address and measures what stands there. */
async function readScreen(address) {
  // pushState by itself tells nobody, so the event is sent by hand for the router to notice. As
  // this function is carried over into the page, its helpers must stay inside it and it can't use
  // anything from the module.
  history.pushState(null, '', address)
  dispatchEvent(new PopStateEvent('popstate', { state: null }))
  const end = Date.now() + 4000
  // The screen counts as settled when two readings 200 ms apart are equal and nothing active is
  // busy. After 4 seconds it is measured as it is.
  for (let before = ''; Date.now() < end; ) {
    await new Promise(done => setTimeout(done, 200))
    const now = document.body.innerHTML
    if (now === before && !document.querySelector('[data-phase]:not([inert]) [aria-busy=true]')) break
    before = now
  }

  const bare = text => text.replace(/[\u200e\u200f\u2066-\u2069]/g, '').trim()
  // The path of child positions from the node up to the body, such as "0.2.1". It holds no text,
  // so it can be compared between languages.
  const placeOf = node => {
    const steps = []
    for (let at = node; at.parentNode && at !== document.body; at = at.parentNode)
      steps.push([...at.parentNode.childNodes].indexOf(at))
    return steps.join('.')
  }
  const boxOf = (node, from, to) => {
    const range = document.createRange()
    range.setStart(node, from)
    range.setEnd(node, to)
    return range
  }

  /** Outside a box that hides it, or over the edge of what is pressed. */
  function isCut(node) {
    const range = boxOf(node, 0, node.length)
    const { left, right, top, bottom } = range.getBoundingClientRect()
    // The space at which a line breaks hangs over the edge.
    const slack = range.getClientRects().length > 1 ? 6 : 1
    // Climbs from the text to the body. A box that scrolls ends the search, since the rest can be
    // reached there, and so does a fixed one.
    for (let at = node.parentElement; at && at !== document.body; at = at.parentElement) {
      const style = getComputedStyle(at)
      if (style.position === 'fixed') return false
      const scrolls = /auto|scroll/.test(style.overflowX + style.overflowY)
      if (scrolls) return false
      const hides = style.overflowX !== 'visible'
      if (!hides && !at.matches('button, [role=button], [role=tab]')) continue
      const box = at.getBoundingClientRect()
      if (left < box.left - slack || right > box.right + slack) return true
      // Height counts only where the box hides what is outside, and with more slack than the sides
      // have.
      if (hides && (top < box.top - 4 || bottom > box.bottom + 4)) return true
    }
    return false
  }

  const breaksWord = node =>
    !/\w\/\w/.test(node.data) &&
    [...node.data.matchAll(/[\p{L}\p{M}ʻʼ’]{3,}/gu)].some(({ 0: word, index }) => {
      // A word on one line has a single top. Tops more than 6 pixels apart mean that it goes on in
      // the next line.
      const tops = [...boxOf(node, index, index + word.length).getClientRects()].map(({ top }) => top)
      return Math.max(...tops) - Math.min(...tops) > 6
    })

  /** Its last sign stands to the right of its last letter. */
  function fromLeft(node) {
    // Only the end is trimmed, so positions in this text are still valid in the node, from which
    // the boxes are taken.
    const text = node.data.replace(/[\u200e\u200f\u2066-\u2069\s]+$/, '')
    if (!/\p{Script=Arabic}[.!؟:…]$/u.test(text)) return false
    const [letter, sign] = [2, 1].map(back =>
      boxOf(node, text.length - back, text.length - back + 1).getBoundingClientRect(),
    )
    // Read from the right, the closing sign belongs to the left of the letter. The two are
    // compared only when they share a line.
    return Math.abs(letter.top - sign.top) < 6 && sign.left > letter.left
  }

  function measure() {
    const texts = []
    const faults = []
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const parent = node.parentElement
      if (!bare(node.data) || parent.closest('script, style, [inert], [data-later]')) continue
      if (!parent.checkVisibility({ visibilityProperty: true })) continue
      const text = bare(node.data)
      texts.push(text)
      // A text gets one fault at most, the first that applies in this order.
      const fault = fromLeft(node)
        ? 'from the left'
        : breaksWord(node)
          ? 'breaks a word'
          : isCut(node) && 'cut off'
      if (fault) faults.push({ text, place: placeOf(node), fault })
    }
    return { texts, faults }
  }

  // A screen without faults is done at once; otherwise only the second measurement counts.
  const first = measure()
  if (!first.faults.length) return first
  // Rows of lists take their place late.
  await new Promise(done => setTimeout(done, 500))
  return measure()
}
