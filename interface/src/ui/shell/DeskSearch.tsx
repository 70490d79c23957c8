import { type KeyboardEvent, useEffect, useEffectEvent, useRef } from 'react'
import { useStartI18n } from '@/i18n/start'
import { endSearch, searchByKey, sendDeskQuery, useDeskQuery } from '@/lib/desk-bus'
import { isComposing, isEditable } from '@/lib/keys'
import { isLocked } from '@/lib/lock/lock'
import { router, useFocused } from '@/router/router'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { FieldBox, TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { signalChats } from './ask-chats'
import css from './DeskSearch.module.css'

const KeyCap = () => <kbd className={css.key}>{/mac/i.test(navigator.platform) ? '⌘K' : 'Ctrl K'}</kbd>

const isSearchKey = ({ ctrlKey, metaKey, altKey, code, key }: globalThis.KeyboardEvent) =>
  (ctrlKey || metaKey) && !altKey && (code === 'KeyK' || key.toLowerCase() === 'k')

const selectsWords = (field: EventTarget | null) =>
  field instanceof HTMLTextAreaElement && field.selectionStart !== field.selectionEnd

/** Runs on Ctrl+K or ⌘K, unless another screen or a dialog is in front, or selected words become a link by it. */
function useSearchKey(search: () => void) {
  const inFront = useFocused()
  const onKey = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (!isSearchKey(event) || event.defaultPrevented || !inFront || isLocked()) return
    if (document.querySelector('[aria-modal="true"]')) return
    if (event.eventPhase === Event.CAPTURING_PHASE && selectsWords(event.target)) return
    event.preventDefault()
    event.stopPropagation()
    search()
  })
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => onKey(event)
    // Before the field that has the focus, which would write an empty link; with a selection after it.
    const phases = [true, false]
    for (const capture of phases) window.addEventListener('keydown', listen, capture)
    return () => {
      for (const capture of phases) window.removeEventListener('keydown', listen, capture)
    }
  }, [])
}

function openSearch() {
  // The first letters would go into the message that is being written.
  const { activeElement } = document
  if (isEditable(activeElement)) activeElement.blur()
  router.showTab('(tabs)/chats')
  signalChats('search')
}

/** The key in a narrow window, which has no bar across its top. */
export function SearchKey() {
  useSearchKey(openSearch)
  return null
}

/** Searches the chats tab from any tab. Where the bar is short, a button leads to that tab's own field. */
export function DeskSearch() {
  const { common } = useStartI18n().text
  const query = useDeskQuery()
  const input = useRef<TextInputElement>(null)

  useSearchKey(() => {
    // A field that the style sheet hides can't take the focus.
    if (input.current?.getClientRects().length) input.current.focus()
    else openSearch()
  })

  const type = (next: string) => {
    router.showTab('(tabs)/chats')
    sendDeskQuery(next)
  }
  const onKeyDown = ({ nativeEvent: event }: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposing(event)) return searchByKey(event)
    event.preventDefault()
    input.current?.blur()
    endSearch()
  }

  return (
    <>
      <FieldBox className={css.field}>
        <Icon name="search" size={17} />
        <TextInput
          ref={input}
          className={css.input}
          value={query}
          onChangeText={type}
          onKeyDown={onKeyDown}
          placeholder={common.search}
          autoCorrect={false}
          enterKeyHint="search"
        />
        <KeyCap />
      </FieldBox>
      <Pressable
        className={`${css.field} ${css.button}`}
        accessibilityLabel={common.search}
        onPress={openSearch}
      >
        <Icon name="search" size={17} />
        <KeyCap />
      </Pressable>
    </>
  )
}
