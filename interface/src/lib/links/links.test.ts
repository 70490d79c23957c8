/*
 * Checks how addresses are read, labelled and routed: which texts count as the app's own links,
 * which scheme and host a text has, and what an embedded page may do with a navigation. Tables of
 * examples fix exact results, while one test builds 100,000 odd texts and compares each accepted
 * one with the platform's URL parser. The hosts are written out in the examples, so the config in
 * force must name velmo.example as web host and app.velmo.example as app host.
 */
import { describe, expect, it } from 'vitest'
import { config } from '@/lib/config'
import { describeLink, hostOf, isSystemHost, schemeOf, webUrlOf } from './links'
import { handoffLabel, navigationDecision } from './navigation'
import { linkTarget, ownRoute } from './own-route'

/**
 * Exactly 20 characters, the shortest token an invite link takes: one letter less gives 19, twice
 * the token and an x gives 41, and both fall outside 20 to 40.
 */
const TOKEN = 'abcdefghij0123456789'
const POST = '0A1B2C3D-0000-4000-8000-00000000ABCD'

describe('own links', () => {
  // A null path means no own link. Some parts are cut or dropped instead of refused: a handle of
  // 40 characters keeps its first 32, and a pong score of six digits is left out while the game
  // still opens.
  it.each([
    [`https://velmo.example/j/${TOKEN}`, '/j/[token]', { token: TOKEN }],
    [`velmo.example/j/${TOKEN.slice(1)}`, null, {}],
    [`velmo.example/j/${TOKEN}${TOKEN}x`, null, {}],
    ['HTTP://www.Velmo.Example/u/alice?x', '/u/[id]', { id: 'alice' }],
    [`velmo.example/c/news/${POST}`, '/c/[handle]/[post]', { handle: 'news', post: POST.toLowerCase() }],
    [`velmo.example/c/${TOKEN}${TOKEN}`, '/c/[handle]', { handle: (TOKEN + TOKEN).slice(0, 32) }],
    ['app.velmo.example/g/Chess?id=a-1&x', '/g/[game]', { game: 'chess', id: 'a-1' }],
    ['velmo.example/g/pong?s=12', '/g/[game]', { game: 'pong', s: '12' }],
    ['velmo.example/g/pong?s=123456', '/g/[game]', { game: 'pong' }],
    ['https://velmo.example:443/u/alice', null, {}],
    ['https://me@velmo.example/u/alice', null, {}],
    ['https://evil.example/velmo.example/u/alice', null, {}],
  ])('%s', (text, pathname, params) => {
    expect(ownRoute(text)).toEqual(pathname && { pathname, params })
  })

  it('are on our hosts as the browser reads them, however they are written', () => {
    const parts = [
      ['https://', '', 'HTTP://', 'https:/', 'https:///', 'http:\\\\', '//', ' https://', 'javascript://'],
      ['', 'www.', 'me@', 'velmo.example:x@', 'velmo.example\\@', '\t'],
      [
        'velmo.example',
        'Velmo.Example',
        'velmo.exаmple',
        'app.velmo.example',
        'velmo.example.evil.ru',
        'evil.ru',
      ],
      ['', ':443', ':x@evil.ru', '@evil.ru', '\\@evil.ru', '#@evil.ru', '.', '。', '\n'],
      ['/', '\\', '//', '/./', '?/', '/\t'],
      ['u/alice', 'c/news', `j/${TOKEN}`, 'g/chess', 'u/../evil', 'x', ''],
    ]
    // A fixed seed yields the same texts on every run, so a failure can be repeated.
    let seed = 1
    const random = (limit: number) => {
      seed = (seed * 48271) % 2147483647
      return seed % limit
    }
    const ours = [config.webHost, config.appHost]
    let own = 0
    for (let n = 0; n < 100_000; n++) {
      // Half of the draws take the first option outright, which is the plain form of that part;
      // otherwise hardly any text would come out as an own link.
      const text = parts.map(options => options[random(2) && random(options.length)]).join('')
      if (!ownRoute(text)) continue
      own++
      const host = new URL(/^https?:/i.test(text.trim()) ? text : `https://${text}`).hostname
      expect(ours, text).toContain(host.replace(/^www\./, ''))
    }
    // Without this the loop would also pass if no text were ever accepted.
    expect(own).toBeGreaterThan(5000)
  })
})

describe('reading addresses', () => {
  it('finds scheme and host whatever hides them', () => {
    expect(schemeOf(' java\nscript:alert(1)')).toBe('javascript')
    expect(hostOf('https://me:pw@Example.COM.:443/a')).toBe('example.com.'.slice(0, -1))
    expect(hostOf('https://[2001:DB8::1]:80/')).toBe('[2001:db8::1]')
    expect(hostOf('example.com')).toBe('')
    expect(isSystemHost('https://www.t.me/x')).toBe(true)
  })

  it('completes what a person typed', () => {
    expect(webUrlOf(' www.example.com ')).toBe('https://example.com')
    expect(webUrlOf('HTTP://www.example.com')).toBe('HTTP://www.example.com')
    expect(describeLink('https://www.example.com/a').label).toBe('example.com/a')
    // The third letter only looks like a Latin a, so the encoded host differs from the typed one
    // and is shown beside it.
    expect(describeLink('exаmple.com').label).toBe('exаmple.com (xn--exmple-4nf.com)')
  })

  it('opens in the app only what is secure and no other app’s', () => {
    expect(linkTarget('velmo.example/u/alice', true).kind).toBe('own')
    const kinds = ['https://a.ru', 'http://a.ru', 'https://t.me/x', 'a.ru'].map(
      url => linkTarget(url, true).kind,
    )
    expect(kinds).toEqual(['browser', 'system', 'system', 'system'])
    expect(linkTarget('https://a.ru', false).kind).toBe('system')
  })
})

describe('an embedded page', () => {
  const intent = (params: string) => `intent://x#Intent;${params};end`

  it.each([
    ['http://a.ru', 'system', 'load'],
    ['https://t.me/x', 'system', 'load'],
    ['https://a.ru', 'load', 'load'],
    ['https://velmo.example/u/alice', 'own', 'load'],
    ['about:blank', 'load', 'load'],
    ['about:config', 'block', 'block'],
    ['data:text/html,x', 'block', 'load'],
    ['java\tscript:alert(1)', 'block', 'block'],
    ['velmo://u/alice', 'block', 'block'],
    ['mailto:a@b.ru', 'system', 'block'],
    [intent('scheme=bank'), 'system', 'block'],
    [intent('scheme=javascript'), 'block', 'block'],
  ])('that goes to %s', (url, top, frame) => {
    // The first action is for the page itself, the second for a frame inside it.
    expect([navigationDecision(url).action, navigationDecision(url, false).action]).toEqual([top, frame])
  })

  it('gets the fallback of an intent for a blocked app', () => {
    const url = intent('scheme=file;S.browser_fallback_url=https%3A%2F%2Fa.ru')
    expect(navigationDecision(url)).toEqual({ action: 'system', url: 'https://a.ru' })
    // 79 letters and the ellipsis make up the limit of 80.
    expect(handoffLabel('x'.repeat(100))).toBe(`${'x'.repeat(79)}…`)
  })
})
