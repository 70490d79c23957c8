import { useEffect, useEffectEvent } from 'react'
import { useI18n } from '@/i18n/i18n'
import { commandLetter, isEditable } from '@/lib/keys'
import { hearsKeys } from '@/lib/type-ahead'
import { useFocused } from '@/router/router'
import { topModal } from '@/ui/kit/modal-stack'
import { htmlOfText, looksLikeRange, textOfHtml } from '../sheet/clip'
import type { SheetEditing } from './editor'

const ARROWS: Record<string, [dc: number, dr: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** A character, or the beginning of one. */
const writes = ({ key }: KeyboardEvent) => key.length === 1 || key === 'Dead' || key === 'Process'

function onGridKey(event: KeyboardEvent, editor: SheetEditing) {
  const { key, shiftKey, altKey } = event
  // On some keyboards it takes Ctrl and Alt to write a character.
  const command = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
  const arrow = ARROWS[key]
  if (command && commandLetter(event) === 'a' && !altKey) editor.markAll()
  else if (command || (altKey && !writes(event))) return
  else if (key === 'Tab' && editor.isFilling()) editor.confirm(shiftKey ? -1 : 1, 0)
  else if (key === 'Enter' && editor.isFilling()) editor.confirm(0, shiftKey ? -1 : 1)
  else if (arrow) (shiftKey ? editor.extend : editor.move)(...arrow)
  else if (key === 'Delete' || key === 'Backspace') editor.clear()
  else if (key === 'Enter' || key === 'F2') editor.editText()
  else {
    // The field takes the character itself, whatever the keyboard makes of it.
    if (writes(event)) {
      editor.drop()
      editor.editText('replace')
    }
    return
  }
  event.preventDefault()
}

/** Keys and the clipboard, while the sheet is in front and nothing lies over it. Fields keep their own. */
export function useSheetKeys(editor: SheetEditing) {
  const { locale } = useI18n()
  const inFront = useFocused()

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // Not those of a button in the grid: its Space would take the place of a cell's text.
    const isOurs = event.target === document.body || event.target === editor.views.grid
    if (!isOurs || event.defaultPrevented || event.isComposing) return
    editor.touchedBy(false)
    onGridKey(event, editor)
  })

  const onCopy = useEffectEvent((event: ClipboardEvent) => {
    if (isEditable(event.target) || !event.clipboardData) return
    event.preventDefault()
    const text = editor.copy(locale, event.type === 'cut')
    event.clipboardData.setData('text/plain', text)
    event.clipboardData.setData('text/html', htmlOfText(text))
  })

  const onPaste = useEffectEvent((event: ClipboardEvent) => {
    const { target, clipboardData } = event
    // A name that is being typed elsewhere on the screen.
    if (isEditable(target) && target !== editor.views.field) return
    const plain = clipboardData?.getData('text/plain') ?? ''
    const html = clipboardData?.getData('text/html') ?? ''
    const text = looksLikeRange(plain) ? plain : textOfHtml(html) || plain
    if (isEditable(target) && !looksLikeRange(text)) return
    event.preventDefault()
    editor.leaveField()
    editor.paste(text)
  })

  useEffect(() => {
    if (!inFront) return
    const over = new AbortController()
    const listen = <Name extends 'keydown' | 'copy' | 'cut' | 'paste'>(
      name: Name,
      hear: (event: DocumentEventMap[Name]) => void,
    ) => document.addEventListener(name, event => topModal.get() || hear(event), { signal: over.signal })
    listen('keydown', event => onKey(event))
    listen('copy', event => onCopy(event))
    listen('cut', event => onCopy(event))
    listen('paste', event => onPaste(event))
    hearsKeys()
    return () => over.abort()
  }, [inFront])
}
