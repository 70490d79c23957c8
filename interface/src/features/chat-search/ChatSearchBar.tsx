/*
 * Reads the search state from its store and turns it into one status line and two step buttons.
 * Presses go straight to `older` and `newer` of the search, and their effect comes back through
 * the same store, so the bar holds no state of its own.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './ChatSearch.module.css'
import { type ChatSearch, canGoNewer, canGoOlder } from './search'

type Props = {
  search: ChatSearch
  /** What stays free below it and at its sides. */
  pad: number
  edge: number
}

/** In place of the composer: which match is shown, and the ways to the next ones. */
export function ChatSearchBar({ search, pad, edge }: Props) {
  const { text, fill } = useI18n()
  const { chat } = text
  const now = useStore(search.state)
  // The first case that fits wins: a failure hides the count, and known hits hide that more are
  // loading. With 50 hits, the first one shown and `done` still false, the count gets index 1 and
  // total `50+`.
  function status() {
    const { query, hits, index, done, busy, failed } = now
    if (failed) return chat.searchFailed
    if (hits.length)
      return fill(chat.searchCount, { index: index + 1, total: `${hits.length}${done ? '' : '+'}` })
    // Stays empty while the first page is on its way, so that "none" is said only after an answer.
    return query && !busy ? chat.searchNone : ''
  }
  return (
    <div className={css.bar} style={{ paddingInline: edge, paddingBottom: pad }}>
      <Txt className={css.status} role="status" numberOfLines={1}>
        {status()}
      </Txt>
      <Step icon="chevron-up" label={chat.searchOlder} on={canGoOlder(now)} onPress={search.older} />
      <Step icon="chevron-down" label={chat.searchNewer} on={canGoNewer(now)} onPress={search.newer} />
    </div>
  )
}

/**
 * Cancelling the mouse press keeps the focus in the search field, which would otherwise lose it to
 * the button.
 */
const Step = (props: { icon: IconName; label: string; on: boolean; onPress: () => void }) => (
  <Pressable
    className={css.step}
    accessibilityLabel={props.label}
    disabled={!props.on}
    // The words can be changed at once.
    onMouseDown={event => event.preventDefault()}
    onPress={props.onPress}
  >
    <Icon name={props.icon} size={26} />
  </Pressable>
)
