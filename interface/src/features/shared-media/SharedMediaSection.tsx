/*
 * Puts the latest shared media of a chat into a group for its profile: tabs, then up to nine tiles
 * or five rows, then a row leading to the full screen. The tab is kept in local state here and
 * handed to the route when that screen is opened. Both views draw on the same reader for the chat,
 * so pages read for one are there for the other.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useScreenGuard } from '@/lib/screen-guard/screen-guard'
import { useErrorText } from '@/providers/messenger/answers'
import { router } from '@/router/router'
import { ListGroup, ListSeparator, type ListTone } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { MEDIA_TABS, type MediaTab, type SharedMediaItem } from './items'
import { MediaRow } from './MediaRow'
import { MediaTile } from './MediaTile'
import { useKnownProtected, useTiles } from './opening'
import { useSharedMedia } from './reading'
import css from './shared-media.module.css'

const PAGES = 2
const TILES = 9
const ROWS = 5

export type SectionProps = { conversationId: string; tone?: ListTone }

/** The latest of what was shared in a chat, for its profile. */
export function SharedMediaSection({ conversationId: chatId, tone }: SectionProps) {
  const { media } = useI18n().text
  const [tab, choose] = useState<MediaTab>('photos')
  // Two pages are read on opening, unless another open view has already begun the reading.
  const { found, busy, done, error, dig } = useSharedMedia(chatId, PAGES)
  // Given everything found and not just the few shown, so the viewer can move on past the ninth
  // photo.
  const { open, viewer } = useTiles(chatId, found)
  // While veiled, the content is hidden by visibility and keeps its room, so the group does not
  // change its height.
  const { veiled } = useScreenGuard(useKnownProtected(chatId))
  const items = found.filter(({ kind }) => kind === tab)
  const few = items.slice(0, tab === 'photos' ? TILES : ROWS)
  // An error is shown just when this tab has nothing to show; otherwise the items stay and the
  // error goes unmentioned.
  const failed = error !== null && !few.length
  // Twelve photos against nine tiles give true. Four photos in a chat read to its beginning give
  // false. With nothing found yet, the row waits for the running pass to end and then appears if
  // older messages remain.
  const hasMore = few.length < items.length || (!done && (few.length > 0 || !busy))
  return (
    <>
      <ListGroup tone={tone}>
        <div style={{ visibility: veiled ? 'hidden' : undefined }}>
          <TabStop role="tablist" className={css.tabs}>
            {MEDIA_TABS.map(key => (
              <Pressable
                key={key}
                className={css.tab}
                accessibilityRole="tab"
                aria-selected={key === tab}
                onPress={() => choose(key)}
              >
                {media[key]}
              </Pressable>
            ))}
          </TabStop>
          {few.length ? (
            <Few items={few} chatId={chatId} onOpen={open} />
          ) : failed ? (
            <Failure error={error} onRetry={dig} />
          ) : (
            <div className={css.note}>{busy ? <Spinner size={22} /> : media.emptyTitle}</div>
          )}
          {hasMore && !failed && (
            <>
              <ListSeparator inset={0} />
              <ListRow
                title={media.showAll}
                onPress={() => router.push({ pathname: '/media/[id]', params: { id: chatId, tab } })}
              />
            </>
          )}
        </div>
      </ListGroup>
      {viewer}
    </>
  )
}

type FewProps = { items: SharedMediaItem[]; chatId: string; onOpen: (item: SharedMediaItem) => void }

/**
 * Needs at least one item, which the caller checks. The items were filtered by one tab, so the
 * first decides the layout for the rest. Comparing with links inside the grid is for the type,
 * which has media on the other kinds alone.
 */
const Few = ({ items, chatId, onOpen }: FewProps) =>
  items[0]!.kind === 'photos' ? (
    <div className={`${css.grid} ${css.few}`}>
      {items.map(
        item =>
          item.kind !== 'links' && (
            <MediaTile key={item.key} media={item.media} onPress={() => onOpen(item)} />
          ),
      )}
    </div>
  ) : (
    <ListGroup bare inset={ROW_PAD}>
      {items.map(item => (
        <MediaRow key={item.key} item={item} chatId={chatId} />
      ))}
    </ListGroup>
  )

/**
 * Retrying is the section's dig: it clears the error and goes on from the page that failed,
 * keeping what was read before.
 */
function Failure({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const { common, media } = useI18n().text
  return (
    <>
      <div className={css.note}>{useErrorText(error, common.retry)}</div>
      <ListSeparator inset={0} />
      <ListRow title={media.more} chevron={false} onPress={onRetry} />
    </>
  )
}
