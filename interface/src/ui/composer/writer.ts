/*
 * Runs a composer's text field outside React's state: the field holds the text, and two small
 * stores tell the view whether there are words and whether something is selected. Typing comes in
 * through `onInput`, changes by format, emoji or mention through `insert`, and both end in
 * `changed` and `keepDraft`. `setText` ends in `changed` alone. `attach` must have been given the
 * field before any of them has an effect, and its cleanup remembers the caret for the next
 * composer.
 */
import { readDraft, writeDraft } from '@/lib/drafts/texts'
import { isComposing } from '@/lib/keys'
import { botTailKey, botTailOf } from '@/lib/messenger/bot-tail'
import { createStore } from '@/lib/store'
import {
  applyFormat,
  type EditResult,
  type FormatKind,
  formatForKey,
  insertTable,
  type Selection,
} from '@/lib/text/format'
import { createAlarms } from '@/lib/timers'
import { fitHeight, keepHeight } from '@/ui/kit/fit-height'
import type { ComposerHandle, ComposerProps } from './composer-props'
import { onSelection } from './on-selection'
import { sheetEnter } from './sheet-enter'
import { typeInto } from './type-into'

/** Until a sheet that closes has given the focus back. */
const SHEET_CLOSES_MS = 320
/** A press on the format bar takes the focus for a moment, where it can't be kept. */
const BLUR_MS = 250

const MENTION = /(?<!\w)@(\w{0,19})$/

type Content = 'empty' | 'blank' | 'words'
const contentOf = (text: string): Content => (text.trim() ? 'words' : text ? 'blank' : 'empty')

const atEnd = (text: string): EditResult => ({ text, selection: { start: text.length, end: text.length } })

/** Where the caret stood in the composer that was closed last. */
let left = { chatId: '', text: '', start: 0, end: 0 }

/** The composer's text. It lives in the field alone, so that a key stroke draws nothing but itself. */
export function createWriter(props: () => ComposerProps) {
  const draft = readDraft(props().chatId)
  const content = createStore(contentOf(draft))
  const selected = createStore(false)
  const alarms = createAlarms()
  let field: HTMLTextAreaElement | null = null
  let composing = false
  /** The field reports our own insertions as typed. */
  let inserting = false
  let mention: string | null = null
  let botTail = ''

  const text = () => field?.value ?? ''
  const selection = () => ({ start: field?.selectionStart ?? 0, end: field?.selectionEnd ?? 0 })

  const noteSelection = ({ start, end }: Selection) => selected.set(start !== end)

  function changed() {
    const { onText, onMention, onBotTail } = props()
    if (field) fitHeight(field)
    content.set(contentOf(text()))
    onText?.(text())
    const query = MENTION.exec(text())?.[1] ?? null
    // An empty query differs from null: "@" alone is reported as "", and null follows once the
    // mention has ended.
    if (query !== mention) {
      mention = query
      onMention?.(query)
    }
    if (!onBotTail) return
    const tail = botTailOf(text())
    // The tails are compared by key, since `botTailOf` is asked anew on each change.
    if (botTailKey(tail) === botTail) return
    botTail = botTailKey(tail)
    onBotTail(tail)
  }

  function keepDraft() {
    const { chatId, editing } = props()
    if (!editing) writeDraft(chatId, text())
  }

  /** An input method that still composes would put its words into the next text. */
  function endComposition() {
    if (!composing) return
    field?.blur()
    field?.focus()
  }

  // `typeInto` needs the focus, so the field borrows it and hands it back to the element that had
  // it. `inserting` is raised meanwhile, which keeps `onInput` and `onFocus` from reporting this
  // as the person's doing; the text is reported and stored once, at the end.
  function insert(result: EditResult) {
    if (!field) return
    const before = document.activeElement
    const away = before !== field
    inserting = true
    endComposition()
    if (away) field.focus({ preventScroll: true })
    typeInto(field, result)
    if (away) field.blur()
    if (away && before instanceof HTMLElement) before.focus({ preventScroll: true })
    inserting = false
    noteSelection(selection())
    changed()
    keepDraft()
  }

  const afterSheet = (run: () => void) => {
    alarms.stop('sheet')
    alarms.set('sheet', SHEET_CLOSES_MS, () => {
      field?.focus()
      run()
    })
  }

  const handle: Omit<ComposerHandle, 'insertTable'> = {
    getText: text,
    setText(next) {
      const wanted = typeof next === 'string' ? next : next(text())
      // Text that is already there is left alone, so the caret stays where it is.
      if (!field || wanted === text()) return
      endComposition()
      field.value = wanted
      noteSelection(selection())
      changed()
    },
    // The replacement is a function because `replace` would read a "$" in a plain string as a
    // pattern.
    insertMention: handle => insert(atEnd(text().replace(MENTION, () => `@${handle} `))),
    insertEmoji: emoji => insert(atEnd(text() + emoji)),
    takeCaret: () => field?.focus({ preventScroll: true }),
    has: target => target === field,
    focus: () => afterSheet(() => {}),
  }

  const format = (kind: FormatKind) => insert(applyFormat(text(), selection(), kind))

  function submit() {
    endComposition()
    props().onSubmit(text())
  }

  return {
    draft,
    content,
    selected,
    handle,
    end: alarms.stopAll,
    attach(node: HTMLTextAreaElement) {
      field = node
      // A draft is gone on with at its end, and one that only moved to another view where it was.
      const { start, end } =
        left.chatId === props().chatId && left.text === draft ? left : atEnd(draft).selection
      // The remembered caret counts only if both chat and text match; after any change to the
      // draft the caret goes to its end.
      node.setSelectionRange(start, end)
      const stops = [onSelection(node, noteSelection), keepHeight(node)]
      return () => {
        for (const stop of stops) stop()
        // Has to come before the field is let go: `text` and `selection` read from it and would
        // give "" and 0.
        left = { chatId: props().chatId, text: text(), ...selection() }
        field = null
      }
    },
    format,
    insertTable: (titles: readonly string[]) =>
      afterSheet(() => insert(insertTable(text(), selection(), titles))),
    submit,
    onKeyDown(event: KeyboardEvent) {
      if (isComposing(event)) return
      if (event.ctrlKey || event.metaKey) {
        // With Alt held too, no format applies and the key keeps its own meaning, as AltGr may
        // arrive as Ctrl+Alt.
        const kind = event.altKey ? null : formatForKey(event.code, event.shiftKey)
        if (!kind) return
        event.preventDefault()
        format(kind)
        return
      }
      const enter = sheetEnter(event, 'field')
      if (enter === 'pass') return
      // Also for a held key that is swallowed, or it would add line breaks to the field after the
      // text was sent.
      event.preventDefault()
      if (enter === 'send') submit()
    },
    onInput() {
      if (inserting) return
      changed()
      keepDraft()
      if (content.get() === 'words') props().onTyping?.()
    },
    onFocus() {
      noteSelection(selection())
      if (!inserting) props().onInputFocus?.()
    },
    onBlur() {
      alarms.stop('blur')
      alarms.set('blur', BLUR_MS, () => {
        // If the focus is back by now, the selection still counts and the store stays as it was.
        if (document.activeElement !== field) selected.set(false)
      })
    },
    onCompositionStart() {
      composing = true
    },
    onCompositionEnd() {
      composing = false
    },
  }
}
