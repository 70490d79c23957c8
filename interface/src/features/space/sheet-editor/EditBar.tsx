/*
 * Shows the address and the text of the current cell above the grid, and lets one type there. Text
 * and position live in the editor's store, and what is typed goes straight back to the editor, so
 * the field holds no copy. While the field has focus, buttons to go on or finish stand beside it;
 * otherwise the result of a formula does.
 */
import { type KeyboardEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isComposing } from '@/lib/keys'
import { useStore } from '@/lib/store'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { TextInput } from '@/ui/kit/TextInput'
import { addr } from '../sheet/cells'
import { display, isError } from '../sheet/values'
import type { SheetEditing } from './editor'
import { storedText } from './open-sheet'
import css from './SheetEditor.module.css'

/**
 * Steps in columns and rows. Shift turns them round: Enter goes one row down, Shift+Enter one up.
 */
const KEYS: Record<string, [dc: number, dr: number]> = { Tab: [1, 0], Enter: [0, 1] }

/** The text of the current cell: what was typed, where the grid shows what comes of it. */
export function EditBar({ editor }: { editor: SheetEditing }) {
  const { space } = useI18n().text
  const { col, row } = useStore(editor.content, now => now.cell)
  const text = useStore(editor.content, editor.fieldText)
  const [typing, setTyping] = useState(false)
  const name = addr(col, row)

  function onKeyDown(event: KeyboardEvent) {
    const way = KEYS[event.key]
    // Enter may just accept a word from an input method, which must not leave the cell.
    // Combinations with other modifiers keep their usual meaning.
    if (!way || isComposing(event.nativeEvent) || event.ctrlKey || event.metaKey || event.altKey) return
    // Without this, Tab would move the focus out of the field.
    event.preventDefault()
    const sign = event.shiftKey ? -1 : 1
    editor.confirm(sign * way[0], sign * way[1])
  }

  return (
    <div className={css.bar}>
      <span className={css.address} aria-live="polite">
        {name}
      </span>
      <span className={css.fx} aria-hidden>
        fx
      </span>
      <TextInput
        ref={field => {
          // The editor gets the element itself, and null once the field is gone.
          editor.views.field = field as HTMLInputElement | null
        }}
        className={css.field}
        value={text}
        placeholder={space.formulaHint}
        accessibilityLabel={name}
        autoCorrect={false}
        autoCapitalize="none"
        autoComplete="off"
        dir="auto"
        onChangeText={editor.type}
        onKeyDown={onKeyDown}
        onPointerDown={event => editor.touchedBy(event.pointerType === 'touch')}
        onFocus={() => setTyping(true)}
        onBlur={() => setTyping(false)}
      />
      {typing ? (
        <>
          <IconButton
            icon="arrow-forward"
            tone="plain"
            size={36}
            accessibilityLabel={space.nextRight}
            onPress={() => editor.move(1, 0)}
          />
          <Pressable
            className={css.done}
            onPress={() => {
              editor.commit()
              editor.leaveField()
            }}
          >
            {space.done}
          </Pressable>
        </>
      ) : (
        <Result editor={editor} />
      )}
    </div>
  )
}

function Result({ editor }: { editor: SheetEditing }) {
  const { locale } = useI18n()
  const now = useStore(editor.content)
  // Plain text has no result to show. The return has to stay below the hooks, which must run on
  // each render.
  if (!storedText(now).startsWith('=')) return null
  const value = editor.valueAt(now.cell.col, now.cell.row)
  return (
    <span className={`${css.result} ${isError(value) ? css.wrong : ''}`}>= {display(value, locale)}</span>
  )
}
