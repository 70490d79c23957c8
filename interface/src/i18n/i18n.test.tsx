// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Formatter } from './format'
import type { I18nValue } from './start'

declare const jsdom: { reconfigure(options: { url: string }): void }

// The shown texts, the count of wishes and the formatters live in module state, so each test needs
// fresh modules. The flag tells React that updates are wrapped in `act`.
beforeEach(() => {
  vi.resetModules()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
})

/**
 * The hooks come in as values because every `start` imports its modules anew; hooks imported once
 * at the top would look for the context of another module instance.
 */
type Hooks = { useI18n: () => I18nValue; useFormat: () => Formatter }
type Sight = { i18n: I18nValue; format: Formatter }

/**
 * Draws nothing and reports what the hooks return, so the number of reports is the number of
 * renders.
 */
function Screen({ hooks, onDraw }: { hooks: Hooks; onDraw: (sight: Sight) => void }) {
  onDraw({ i18n: hooks.useI18n(), format: hooks.useFormat() })
  return null
}

/**
 * Without `stored` the storage stays as it is, which makes a second `start` a reload; an empty
 * object clears it.
 */
type Start = { stored?: Record<string, string>; address?: string; device?: string[] }

/** A page load: fresh modules over the storage that the last one left. */
async function start({ stored, address = 'https://app.velmo.example/', device = [] }: Start = {}) {
  vi.resetModules()
  jsdom.reconfigure({ url: address })
  if (stored) {
    localStorage.clear()
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  }
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(device)
  // Imported after the reset, so that the provider and both hooks share one fresh copy of the
  // start module.
  const { I18nProvider, loadAllTexts, loadStartLanguage } = await import('./start')
  const { useI18n } = await import('./i18n')
  const { useFormat } = await import('./format')
  // The provider throws without the start texts and `useI18n` without the full ones, so both have
  // to be there before the first render.
  await loadStartLanguage()
  await loadAllTexts()
  const seen: Sight[] = []
  const hooks = { useI18n, useFormat }
  const root = createRoot(document.createElement('div'))
  const render = () =>
    act(async () =>
      root.render(
        <I18nProvider>
          <Screen hooks={hooks} onDraw={sight => void seen.push(sight)} />
        </I18nProvider>,
      ),
    )
  await render()
  return { last: () => seen.at(-1)!, seen, render }
}

/**
 * At this address the rows below follow the device's languages, while the first row stays English
 * on a Russian device.
 */
const shell = 'https://velmo.invalid/'

// Each row holds a name, the page load, the part of the value to expect and the whole storage
// afterwards.
test.each<[string, Start, Partial<I18nValue>, Record<string, string>]>([
  [
    'nothing stored',
    { stored: {}, device: ['ru'] },
    { setting: 'system', uiLanguage: 'en', locale: 'en-GB' },
    {},
  ],
  [
    'an address that names a language',
    { stored: {}, address: 'https://app.velmo.example/?lang=ru' },
    { setting: 'ru', uiLanguage: 'ru', locale: 'ru-RU' },
    { 'velmo.language': 'ru', 'velmo.language.chosen': '1' },
  ],
  [
    'a choice, whatever the address says',
    {
      stored: { 'velmo.language': 'ru', 'velmo.language.chosen': '1' },
      address: 'https://a.example/?lang=en',
    },
    { setting: 'ru' },
    { 'velmo.language': 'ru', 'velmo.language.chosen': '1' },
  ],
  [
    'a guess of old',
    { stored: { 'velmo.language': 'de' } },
    { setting: 'system' },
    { 'velmo.language': 'system' },
  ],
  [
    'a guess under the old name',
    { stored: { 'kiv.language': 'fr' } },
    { setting: 'system' },
    { 'kiv.language': 'fr', 'velmo.language': 'system' },
  ],
  [
    'the desktop app on a German device',
    { stored: {}, address: shell, device: ['xx', 'DE-at', 'ru-RU'] },
    { uiLanguage: 'de', language: 'en', pushLanguage: 'en', rtl: false },
    {},
  ],
  [
    'the desktop app on an Arabic device',
    { stored: {}, address: shell, device: ['ar', 'ru'] },
    { uiLanguage: 'ar', language: 'en', pushLanguage: 'ar', rtl: true },
    {},
  ],
  [
    'the desktop app on a device of a language nobody speaks here',
    { stored: {}, address: shell, device: ['xx'] },
    { uiLanguage: 'en' },
    {},
  ],
])('Starts with %s', async (_, from, value, stored) => {
  const { last } = await start(from)
  expect(last().i18n).toMatchObject(value)
  // An exact comparison, so a key written without need fails the test too.
  expect({ ...localStorage }).toEqual(stored)
  expect(document.documentElement.lang).toBe(last().i18n.uiLanguage)
})

test('Everything changes in one step, and only when the language does', async () => {
  const { last, seen, render } = await start({ stored: {} })
  const first = last()
  await render()
  expect(last()).toEqual(first)
  // Identity matters here, not just equal content: the store still holds the same value, and the
  // formatter comes from the map.
  expect(last().i18n).toBe(first.i18n)
  expect(last().format).toBe(first.format)

  const drawn = seen.length
  await act(() => first.i18n.setLanguage('ru'))
  // `setLanguage` sets the start texts and the full ones in a single store update, so both
  // contexts change within one render.
  expect(seen.length).toBe(drawn + 1)
  expect([last().i18n.text.common.close, last().i18n.locale]).toEqual(['Закрыть', 'ru-RU'])
  const { errorText } = await import('@/lib/errors/errors')
  expect(errorText('not_owner')).toBe('Это может сделать только владелец')
  // A reload over the same storage has to find the choice again.
  expect((await start()).last().i18n.setting).toBe('ru')
})

test('A refusal is told in every language', async () => {
  const { last } = await start({ stored: {} })
  const { languageCodes } = await import('./languages')
  const { errorText } = await import('@/lib/errors/errors')
  const told = new Set<string>()
  for (const code of languageCodes) {
    await act(() => last().i18n.setLanguage(code))
    told.add(errorText('not_owner'))
  }
  // Two languages with the same sentence would fall together in the set, so a text left
  // untranslated shows up as a smaller size.
  expect(told.size).toBe(languageCodes.length)
})

test('Of two choices in a row the last one holds', async () => {
  const { last } = await start({ stored: {} })
  const { setLanguage } = last().i18n
  // Both calls take their number before either has loaded, so the first one finds itself outdated
  // whichever load ends first, and stores nothing.
  await act(() => Promise.all([setLanguage('ru'), setLanguage('system')]))
  expect(last().i18n).toMatchObject({ setting: 'system', uiLanguage: 'en' })
  expect(localStorage.getItem('velmo.language')).toBe('system')
})

test('The language stays when the chosen one can’t be loaded', async () => {
  const { last } = await start({ stored: {} })
  vi.doMock('./ru', () => Promise.reject(new Error('offline')))
  const before = last().i18n
  let done: boolean | undefined
  await act(async () => {
    done = await before.setLanguage('ru')
  })
  expect(done).toBe(false)
  expect(last().i18n).toBe(before)
  // The setting is kept only after its texts have loaded, so a failure leaves no trace in the
  // storage.
  expect({ ...localStorage }).toEqual({})
  // Nobody waits for it any more once another one is chosen.
  const both = await act(() => Promise.all([before.setLanguage('ru'), before.setLanguage('system')]))
  // The failed load also answers true, because by then a later wish has taken its place.
  expect(both).toEqual([true, true])
  // A reset of the modules doesn't remove this mock, so later tests would still fail to load
  // Russian.
  vi.doUnmock('./ru')
})

test('Dates fall back to a locale that the platform can write', async () => {
  const { localeOf } = await import('./languages')
  expect([localeOf('tg'), localeOf('pt')]).toEqual(['tg-TJ', 'pt-BR'])
  vi.spyOn(Intl.DateTimeFormat, 'supportedLocalesOf').mockReturnValue([])
  // With nothing supported, `tg` falls back by its Russian content and `pt` by its English one;
  // `en` isn't checked at all.
  expect([localeOf('tg'), localeOf('pt'), localeOf('en')]).toEqual(['ru-RU', 'en-GB', 'en-GB'])
  vi.restoreAllMocks()
})

test('Texts that are all there before the start has its own stay', async () => {
  const { loadAllTexts, loadStartLanguage, shownTexts } = await import('./start')
  const all = await loadAllTexts()
  // This must not replace what is shown: a start set now would put `all` back to null.
  await loadStartLanguage()
  expect(shownTexts.get()?.all?.text).toBe(all)
})

test('until when somebody is blocked reads as the app does, not as the system', async () => {
  // A text that took its date from this method would carry the Russian words and miss the expected
  // ones.
  vi.spyOn(Date.prototype, 'toLocaleString').mockReturnValue('12 января')
  // Built from local parts, so it is the 12th in whatever zone the test runs.
  const until = new Date(2026, 0, 12, 9, 30).toISOString()
  const refusal = { message: 'banned_here', details: JSON.stringify({ until }) }
  for (const [language, says] of [
    ['en', 'The block lasts until 12 January'],
    ['de', '12. Januar'],
  ]) {
    // Without the second key the stored language would count as a mere guess and be dropped.
    await start({ stored: { 'velmo.language': language!, 'velmo.language.chosen': '1' } })
    const { errorText } = await import('@/lib/errors/errors')
    expect(errorText(refusal)).toContain(says)
  }
})
