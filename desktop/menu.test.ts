/*
 * Checks the choice of language, the application menu on macOS and Windows, the zoom keys and the
 * context menu. Templates are built as plain data and flattened, so items can be searched and
 * clicked without a real menu.
 */
import type { MenuItemConstructorOptions } from 'electron'
import { expect, test, vi } from 'vitest'
import { contextItems } from './context-menu'
import { options } from './host/options'
import { menuTemplate } from './menu'
import { openShell } from './test-shell'
import { MENU_TEXT, systemLanguage } from './texts'

type Items = MenuItemConstructorOptions[]

/**
 * Puts each item before those of its submenu, at any depth.
 */
const flat = (items: Items): Items =>
  items.flatMap(item => [item, ...(Array.isArray(item.submenu) ? flat(item.submenu) : [])])
/**
 * Items without a role, such as separators, give an empty list, which flatMap drops.
 */
const roles = (items: Items) => items.flatMap(item => item.role ?? [])

// Only the first preference counts: German before Russian gives English, not Russian. With an
// empty list the app's locale decides, here 'ru'.
test.each([
  [['kk-KZ', 'ru'], 'kk'],
  [['ru-RU'], 'ru'],
  [['de-DE', 'ru'], 'en'],
  [['uk'], 'en'],
  [[], 'ru'],
])('a system that prefers %j is spoken to in %s', (languages, language) => {
  const app = { getPreferredSystemLanguages: () => languages, getLocale: () => 'ru' }
  expect(systemLanguage(app)).toBe(language)
})

test('each language has its own words, with the count in place', () => {
  for (const text of Object.values(MENU_TEXT)) {
    expect(Object.values(text).every(Boolean)).toBe(true)
    expect(text.unread).toContain('%d')
  }
  options.language = 'ru-RU'
  expect(menuTemplate(openShell('win32')).map(item => item.label)).toEqual([
    'Файл',
    'Правка',
    'Вид',
    'Окно',
    'Справка',
  ])
  options.language = undefined
})

test('macOS has its own menus and editing commands, other systems have none of them', () => {
  const [mac, windows] = (['darwin', 'win32'] as const).map(platform =>
    roles(flat(menuTemplate(openShell(platform)))),
  ) as [string[], string[]]
  // One or more roles from each macOS-only part: the application menu, editing, substitutions,
  // speech and the window menu.
  const own = ['services', 'unhide', 'pasteAndMatchStyle', 'toggleSmartQuotes', 'startSpeaking', 'front']
  expect([own.filter(role => mac.includes(role)), own.filter(role => windows.includes(role))]).toEqual([
    own,
    [],
  ])
  for (const both of ['cut', 'copy', 'paste', 'selectAll', 'reload', 'quit'])
    expect([mac, windows].every(menu => menu.includes(both))).toBe(true)
})

test('every zoom key changes the page by half a step and tells it the new size', () => {
  let level = 0
  const tell = vi.fn()
  const webContents = {
    isDestroyed: () => false,
    getZoomLevel: () => level,
    getZoomFactor: () => 1.2 ** level,
    setZoomLevel: (next: number) => {
      level = next
    },
    send: tell,
  }
  const items = flat(menuTemplate(openShell('win32')))
  // Finds the item by its shortcut, hidden ones included, and returns the level after the click.
  const press = (key: string) => {
    const item = items.find(item => item.accelerator === `CmdOrCtrl+${key}`)
    item!.click!(item as never, { webContents } as never, {} as never)
    return level
  }
  // The presses build on each other: three steps up reach 1.5, two down return to 0.5, and '0'
  // resets whatever is left.
  expect(['=', 'numadd', 'Plus', '-', 'numsub', '0'].map(press)).toEqual([0.5, 1, 1.5, 1, 0.5, 0])
  // The page is told the factor, not the level: the first press gives level 0.5, which is 1.2 to
  // the power 0.5.
  expect(tell.mock.calls.at(0)).toEqual(['velmo:zoom-changed', 1.2 ** 0.5])
  expect(tell).toHaveBeenLastCalledWith('velmo:zoom-changed', 1)
})

// An undefined label stands for a separator. Of the eight suggestions only the first five are
// shown.
test.each([
  { name: 'plain text', click: {}, shown: null },
  { name: 'a selection', click: { selectionText: 'word' }, shown: ['Copy'] },
  {
    name: 'a misspelt word in a field',
    click: { isEditable: true, misspelledWord: 'wrod', dictionarySuggestions: [...'abcdefgh'] },
    shown: [...'abcde', 'Add to Dictionary', undefined, 'Cut', 'Copy', 'Paste', undefined, 'Select All'],
  },
])('a right click on $name', ({ click, shown }) => {
  const replace = vi.fn()
  const nothing = { isEditable: false, selectionText: '', misspelledWord: '', dictionarySuggestions: [] }
  const editFlags = { canCut: false, canCopy: true, canPaste: true } as never
  const items = contextItems({ ...nothing, editFlags, ...click }, MENU_TEXT.en, { replace, learn: replace })
  expect(items?.map(item => item.label) ?? null).toEqual(shown)
  // Goes on only for the menu of the misspelt word, the one that has suggestions and 'Cut'.
  if (!shown || shown.length < 2) return
  expect(items!.find(item => item.label === 'Cut')!.enabled).toBe(false)
  // The second item is the suggestion 'b', so the click must pass on that very word and not the
  // first.
  items![1]!.click!({} as never, undefined, {} as never)
  expect(replace).toHaveBeenCalledWith('b')
})
