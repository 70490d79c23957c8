/*
 * Plugs the search into the chat screen: a field in the head, a bar in the foot, a button that
 * opens it and the highlight in the bubbles. All of them get the same search object through
 * `searchOf` for their chat, and the `search` layer of the chat decides which are drawn. Closing
 * that layer unmounts the field, and its cleanup ends the search.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isEditable } from '@/lib/keys'
import { worksWithoutFinger } from '@/lib/last-press'
import { useComposerInsets } from '@/lib/layout'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { onNetworkBack } from '@/lib/net-wake'
import { useStore } from '@/lib/store'
import { parseRich } from '@/lib/text/rich'
import { useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import { chatPart } from '@/ui/chat/parts'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './ChatSearch.module.css'
import { ChatSearchBar } from './ChatSearchBar'
import { ChatSearchField } from './ChatSearchField'
import { isSearching, searchOf, startSearch, useSearch } from './open-search'

function Field() {
  const body = useBody()
  const search = useSearch()
  const stop = () => body.close('search')
  // The field's lifetime is that of the search. The search object belongs to the chat and not to
  // this component, so without `reset` the old words, hits and highlights would still be there
  // after closing.
  useEffect(() => {
    const ends = [onNetworkBack(search.again), onAccountLeft(() => body.close('search'))]
    return () => {
      for (const end of ends) end()
      search.reset()
      // The focus is handed on only where `worksWithoutFinger` holds, and not when another
      // editable element has it already.
      if (!worksWithoutFinger() || isEditable(document.activeElement)) return
      // The composer takes the caret if the chat has one; otherwise the button that opened the
      // search gets the focus back.
      if (body.composer.current) body.composer.current.takeCaret()
      else search.button.current?.focus()
    }
  }, [body, search])
  return <ChatSearchField search={search} onStop={stop} />
}

function Bar() {
  const body = useBody()
  const { barPad, composerEdge } = useComposerInsets(body.embedded)
  return <ChatSearchBar search={useSearch()} pad={barPad} edge={composerEdge} />
}

function Button() {
  const { chat } = useI18n().text
  const body = useBody()
  return (
    <Pressable
      ref={useSearch().button}
      className={`${measures.navIcon} ${css.button}`}
      hitSlop={4}
      accessibilityLabel={chat.searchOpen}
      onPress={() => startSearch(body)}
    >
      <Icon name="search-outline" size={22} />
    </Pressable>
  )
}

export const part = chatPart({
  useBubble: (_, body) => {
    // Picks the query only once there are hits. Stepping from match to match leaves this value as
    // it is, and before the first hit the bubbles get no extra props.
    const found = useStore(searchOf(body).state, ({ hits, query }) => (hits.length ? query : undefined))
    // The words were found in what was written, not in its translation.
    return found ? { searchHighlight: parseRich(found).plain, showOriginal: true } : {}
  },
  Head: {
    field: { when: isSearching, View: Field },
    search: { when: ({ view }) => view !== 'topics' && view !== 'join', View: Button },
  },
  // A recording stays in sight until it is sent.
  Foot: { search: { when: now => isSearching(now) && !now.layers.has('recording'), View: Bar } },
})
