/*
 * Shows the typed words with a spinner while a page loads, and a button that hands the end of the
 * search to `onStop`. Each change goes to `search.setInput`, which starts the search by itself
 * after a pause, so nothing here submits.
 */
import { useI18n } from '@/i18n/i18n'
import { LONG_PRESS_OPENS_MENU } from '@/lib/context-menu'
import { isComposing } from '@/lib/keys'
import { useStore } from '@/lib/store'
import { Pressable } from '@/ui/kit/Pressable'
import { SearchField } from '@/ui/kit/SearchField'
import { Spinner } from '@/ui/kit/Spinner'
import css from './ChatSearch.module.css'
import type { ChatSearch } from './search'

/** In place of the chat's name: the words to find. */
export function ChatSearchField({ search, onStop }: { search: ChatSearch; onStop: () => void }) {
  const { chat, common } = useI18n().text
  // The raw input, not the trimmed `query`, so that spaces stay while one types.
  const input = useStore(search.state, now => now.input)
  const busy = useStore(search.state, now => now.busy)
  // Enter only takes the focus from the field. An Enter that confirms a composed word, as in
  // Japanese input, is left alone.
  function dismissKeyboard(event: KeyboardEvent) {
    if (event.key === 'Enter' && !isComposing(event) && LONG_PRESS_OPENS_MENU)
      (event.target as HTMLElement).blur()
  }
  return (
    <search className={css.head}>
      <SearchField
        flat
        focusSignal
        className={css.field}
        value={input}
        onChangeText={search.setInput}
        placeholder={chat.searchPlaceholder}
        onKeyDown={dismissKeyboard}
      >
        {busy && <Spinner size={16} />}
      </SearchField>
      <Pressable className={css.cancel} onPress={onStop}>
        {common.cancel}
      </Pressable>
    </search>
  )
}
