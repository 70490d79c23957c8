/*
 * Lets a text be written over the photo. It keeps no copy of its own: letters and colours go
 * straight into the entry that useMarkup holds, and come back from there as the field's value.
 * Pressing the backdrop or the done word commits the entry, while the cancel word closes it and
 * leaves the drawn shapes as they were.
 */
import { useEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Pressable } from '@/ui/kit/Pressable'
import { TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { isDark } from '../markup/shapes'
import { ColorRow } from '../markup/Tools'
import css from './PhotoEditor.module.css'
import type { Markup } from './use-markup'

/** Over the editor, while a text for the photo is written. */
export function TextLabel({ markup }: { markup: Markup }) {
  const { common, photoEdit } = useI18n().text
  const field = useRef<TextInputElement>(null)
  // Render this only while an entry is open: with null the next line throws.
  const entry = markup.entry!
  const dark = isDark(entry.color)
  // Runs once, after mounting, so an existing label is continued behind its last letter. Repeated
  // at each change it would throw the caret to the end while somebody corrects the middle.
  useEffect(() => {
    const { value } = field.current!
    field.current!.focus()
    field.current!.setSelectionRange(value.length, value.length)
  }, [])
  return (
    <div className={css.entry}>
      <Pressable
        className={css.backdrop}
        focusable={false}
        accessibilityLabel={common.done}
        onPress={markup.commitEntry}
      />
      <div className={css.top}>
        <Pressable className={css.word} onPress={markup.closeEntry}>
          {common.cancel}
        </Pressable>
        <Pressable className={css.word} onPress={markup.commitEntry}>
          {common.done}
        </Pressable>
      </div>
      <TextInput
        ref={field}
        multiline
        className={`${css.field} ${dark ? css.onWhite : ''}`}
        style={{ color: entry.color }}
        dir="auto"
        value={entry.text}
        placeholder={photoEdit.textPlaceholder}
        onChangeText={markup.write}
      />
      <div className={css.panel}>
        <ColorRow color={entry.color} onColor={markup.pickColor} colorLabel={photoEdit.color} />
      </div>
    </div>
  )
}
