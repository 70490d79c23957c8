/*
 * Draws the row of page tabs, with a button that adds a page and a prompt that renames one. The
 * pages and the index of the one in front come from the editor's content store, and presses go
 * back to the editor, so the row itself keeps only whether the prompt is open. The prompt works on
 * the page in front, which is why the menu of a tab first brings that tab there.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { useStore } from '@/lib/store'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { NamePrompt } from '../NamePrompt'
import type { SheetEditing } from './editor'
import { pageOf } from './open-sheet'
import css from './SheetEditor.module.css'

export function PageTabs({ editor }: { editor: SheetEditing }) {
  const { space, common } = useI18n().text
  const pages = useStore(editor.content, now => now.pages)
  const at = useStore(editor.content, now => now.at)
  const [naming, name] = useState(false)

  function openMenu(page: number) {
    haptics.tap()
    editor.pickPage(page)
    const choices = [{ label: space.renameSheet, onPress: () => name(true) }]
    const remove = { label: space.deleteSheet, danger: true, onPress: () => editor.removePage(page) }
    // Deleting is offered from two pages up, since removePage leaves the last page of a sheet in
    // place.
    choose(pages[page]!.name, '', pages.length > 1 ? [...choices, remove] : choices, common.cancel)
  }

  return (
    <>
      <TabStop className={css.tabs} aria-label={space.sheets}>
        {pages.map((page, index) => (
          <Pressable
            key={index}
            className={css.tab}
            aria-current={index === at ? 'page' : undefined}
            onPress={() => editor.pickPage(index)}
            onMenu={() => openMenu(index)}
            onLongPress={() => openMenu(index)}
          >
            {page.name}
          </Pressable>
        ))}
        <Pressable className={css.tab} accessibilityLabel={space.addSheet} onPress={editor.addPage}>
          <Icon name="add" size={20} />
        </Pressable>
      </TabStop>
      <NamePrompt
        visible={naming}
        title={space.renameSheet}
        initial={pageOf(editor.content.get()).name}
        placeholder={space.sheetName}
        onDone={editor.renamePage}
        onClose={() => name(false)}
      />
    </>
  )
}
