import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useBarField } from '@/lib/layout'
import { textOf } from '@/router/params'
import { router, useFocused, usePlace } from '@/router/router'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { FieldBox, TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { searchChats, signalChats } from './ask-chats'
import css from './DeskSearch.module.css'

const KeyCap = () => <kbd className={css.key}>{/mac/i.test(navigator.platform) ? '⌘K' : 'Ctrl K'}</kbd>

const isSearchKey = ({ ctrlKey, metaKey, altKey, code, key }: globalThis.KeyboardEvent) =>
  (ctrlKey || metaKey) && !altKey && (code === 'KeyK' || key.toLowerCase() === 'k')

/** Runs on Ctrl+K or ⌘K, unless another screen, a dialog or a field has a use for the key. */
function useSearchKey(search: () => void) {
  const inFront = useFocused()
  const onKey = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (!isSearchKey(event) || event.defaultPrevented || !inFront) return
    if (document.querySelector('[aria-modal="true"]')) return
    event.preventDefault()
    search()
  })
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [])
}

/** Searches the chats tab from any tab. Where the bar is short, a button leads to that tab's own field. */
export function DeskSearch() {
  const { common } = useI18n().text
  const { route, params } = usePlace()
  const hasField = useBarField()
  const [text, setText] = useState('')
  const latest = useRef('')
  const input = useRef<TextInputElement>(null)

  const change = (next: string, waitMs: number) => {
    latest.current = next
    setText(next)
    searchChats(() => latest.current, waitMs)
  }

  // What a pressed hashtag searches for has to stand in the field.
  const brought = textOf(params.q)
  useEffect(() => {
    if (!brought) return
    latest.current = brought
    setText(brought)
  }, [brought])
  // The chats' own field gives way to this one: its text would go on searching unseen.
  useEffect(() => {
    if (hasField) searchChats(() => latest.current, 0)
  }, [hasField])

  const openSearch = () => {
    router.showTab('(tabs)/chats')
    signalChats('search')
  }
  useSearchKey(() => {
    // A field that the style sheet hides can't take the focus.
    if (input.current?.checkVisibility()) input.current.focus()
    else openSearch()
  })

  const type = (next: string) => {
    router.showTab('(tabs)/chats')
    change(next, route === '(tabs)/chats' ? 0 : 80)
  }
  const clear = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    change('', 0)
    input.current?.blur()
  }

  return (
    <>
      <FieldBox className={css.field}>
        <Icon name="search" size={17} />
        <TextInput
          ref={input}
          className={css.input}
          value={text}
          onChangeText={type}
          onKeyDown={clear}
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
