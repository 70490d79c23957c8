/*
 * Fixes what passes between a page and the messenger: which addresses may open, how the launch
 * data is put into the address, and what each message of the page is read as. Expected values show
 * the defaults and limits for fields that are missing, too long or of the wrong type; null means
 * that the message is dropped.
 */
import { expect, it } from 'vitest'
import { config } from '@/lib/config'
import { miniAppUrl } from './entry'
import { initDataString, launchUrl, parseMiniAppEvent, type ThemeParams } from './protocol'

// The third address has to be refused by its form, since the URL parser would skip the extra slash
// and take `example.com` for the host.
it.each([
  [' HTTPS://Example.COM ', 'https://example.com/'],
  ['http://example.com/', null],
  ['https:///example.com', null],
  ['https://?', null],
  ['javascript:alert(1)//https://example.com', null],
  [null, null],
])('opens %s as %s', (given, wanted) => expect(miniAppUrl(given)).toBe(wanted))

it('puts the launch data into the fragment, in place of one that is there', () => {
  // The `&` in the name shows that the data survives being encoded twice: once as a field of its
  // own, once inside the fragment.
  const data = initDataString({ user: '{"first_name":"Ann & Bob"}', hash: 'a+b' })
  const [page, fragment] = launchUrl('https://a.example/?q=1#old', data, 'weba', {} as ThemeParams).split('#')
  expect(page).toBe('https://a.example/?q=1')
  const read = new URLSearchParams(fragment)
  expect([...read.keys()]).toEqual([
    'tgWebAppData',
    'tgWebAppVersion',
    'tgWebAppPlatform',
    'tgWebAppThemeParams',
  ])
  expect(new URLSearchParams(read.get('tgWebAppData')!).get('user')).toBe('{"first_name":"Ann & Bob"}')
  expect(initDataString(null)).toBe('')
})

const button = (id: string, type: string, text = '') => ({ id, type, text })
/**
 * What a main button is when the page says nothing: hidden, but active.
 */
const hidden = { visible: false, active: true, progress: false, text: '', color: null, textColor: null }

// Short colours such as '#abc' become null. Of the five popup buttons three remain: null is
// dropped before counting, so `{}` gets the id '2' from its place, the number 5 is no id and gives
// '0', and 'd' comes too late. A list without a usable button becomes a single one that closes.
it.each<[string, unknown, unknown]>([
  ['ready', null, { kind: 'ready' }],
  ['setup_main_button', {}, { kind: 'main_button', state: hidden }],
  [
    'setup_main_button',
    { is_visible: 1, is_active: false, text: ` ${'x'.repeat(70)}`, color: '#abc', text_color: '#AABBCC' },
    { kind: 'main_button', state: { ...hidden, active: false, text: 'x'.repeat(63), textColor: '#AABBCC' } },
  ],
  ['open_link', { url: 'javascript:alert(1)' }, null],
  ['open_link', { url: 'HTTP://a.example' }, { kind: 'open_link', url: 'HTTP://a.example' }],
  ['open_tg_link', { path_full: '/u/ann' }, { kind: 'open_link', url: `https://${config.webHost}/u/ann` }],
  ['trigger_haptic_feedback', { type: 'impact', impact_style: 'heavy' }, { kind: 'haptic', style: 'tap' }],
  [
    'trigger_haptic_feedback',
    { type: 'notification', notification_type: 'warning' },
    { kind: 'haptic', style: 'error' },
  ],
  ['open_popup', { title: 'Empty', buttons: [{}] }, null],
  [
    'open_popup',
    { message: 'm'.repeat(300), buttons: ['none', 7] },
    { kind: 'popup', title: '', message: 'm'.repeat(256), buttons: [button('', 'close')] },
  ],
  [
    'open_popup',
    {
      message: 'Four',
      buttons: [{ id: 5, type: 'primary' }, null, { id: 'b', type: 'ok' }, {}, { id: 'd' }],
    },
    {
      kind: 'popup',
      title: '',
      message: 'Four',
      buttons: [button('0', 'default'), button('b', 'ok'), button('2', 'default')],
    },
  ],
  ['set_header_color', { color: '#fff' }, { kind: 'header_color', color: null }],
  ['set_header_color', '{"color":"#ffffff"}', { kind: 'header_color', color: '#ffffff' }],
  ['setup_back_button', '[{"is_visible":true}]', { kind: 'back_button', visible: false }],
  ['expand', {}, null],
])('takes web_app_%s with %o for %o', (name, eventData, wanted) => {
  // Pages may send an object or its JSON, and both must be read alike.
  const message = { eventType: `web_app_${name}`, eventData }
  expect(parseMiniAppEvent(message)).toEqual(wanted)
  expect(parseMiniAppEvent(JSON.stringify(message))).toEqual(wanted)
})

it('drops what is no message', () => {
  // Trailing spaces keep the JSON valid, so length alone decides: 16,384 characters pass and one
  // more doesn't.
  const long = (length: number) => JSON.stringify({ eventType: 'web_app_ready' }).padEnd(length)
  expect(parseMiniAppEvent(long(16_384))).toEqual({ kind: 'ready' })
  // 'constructor' is found on plain objects by inheritance, so a careless lookup by name would
  // take it for a known event.
  for (const message of [long(16_385), '{', '[]', null, 7, { eventType: 'constructor' }, { eventType: 1 }])
    expect(parseMiniAppEvent(message)).toBeNull()
})
