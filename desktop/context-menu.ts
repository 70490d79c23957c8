/*
 * Turns a right click in the page into a native menu. `contextItems` only decides on the entries,
 * and `attachContextMenu` gives it the click, the texts and the spelling actions, then opens
 * whatever comes back.
 */
import type { BrowserWindow, ContextMenuParams, MenuItemConstructorOptions } from 'electron'
import type { Shell } from './shell'
import { menuText } from './texts'

const SUGGESTIONS = 5

/** Null: the interface shows a menu of its own there, or none. */
export function contextItems(
  click: Pick<
    ContextMenuParams,
    'isEditable' | 'selectionText' | 'misspelledWord' | 'dictionarySuggestions' | 'editFlags'
  >,
  text: ReturnType<typeof menuText>,
  spelling: { replace(word: string): void; learn(word: string): void },
): MenuItemConstructorOptions[] | null {
  const { misspelledWord, editFlags } = click
  // Outside a text field only copying makes sense, and a selection of nothing but spaces counts as
  // none.
  if (!click.isEditable) return click.selectionText.trim() ? [{ role: 'copy', label: text.copy }] : null
  const separator = { type: 'separator' } as const
  // Without a misspelled word this is falsy, and the `|| []` below adds nothing. Otherwise up to
  // five suggestions come first, then the entry that learns the word, then a separator.
  const corrections = misspelledWord && [
    ...click.dictionarySuggestions.slice(0, SUGGESTIONS).map(word => ({
      label: word,
      click: () => spelling.replace(word),
    })),
    { label: text.addWord, click: () => spelling.learn(misspelledWord) },
    separator,
  ]
  return [
    ...(corrections || []),
    { role: 'cut', label: text.cut, enabled: editFlags.canCut },
    { role: 'copy', label: text.copy, enabled: editFlags.canCopy },
    { role: 'paste', label: text.paste, enabled: editFlags.canPaste },
    separator,
    { role: 'selectAll', label: text.selectAll },
  ]
}

export function attachContextMenu({ host }: Shell, window: BrowserWindow) {
  const { webContents } = window
  webContents.on('context-menu', (_, click) => {
    const items = contextItems(click, menuText(host.app), {
      replace: word => webContents.replaceMisspelling(word),
      learn: word => webContents.session.addWordToSpellCheckerDictionary(word),
    })
    // Null opens nothing here, which leaves the place to the page.
    if (items) host.Menu.buildFromTemplate(items).popup({ window })
  })
}
