/*
 * Shows what was shared in a chat on a screen of its own, one tab at a time. The chosen tab lives
 * in the route's parameters, while useSharedMedia supplies a single list for all tabs, read
 * backwards from the newest message. useFilled picks the tab's items from that list and calls dig
 * until there are enough of them. Photos are cut into grid rows, other kinds become MediaRow, and
 * Foot at the end asks for more on scrolling or on a press.
 */
import { use, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { useErrorText } from '@/providers/messenger/answers'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { ScreenGuard } from '@/ui/chat/Guard'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { LongGroup } from '@/ui/kit/LongGroup'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { ScrollerContext } from '@/ui/kit/ScrollColumn'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
import { Spinner } from '@/ui/kit/Spinner'
import { MEDIA_TABS, type MediaTab, type SharedMediaItem } from './items'
import { MediaRow } from './MediaRow'
import { MediaTile } from './MediaTile'
import { useKnownProtected, useTiles } from './opening'
import { useSharedMedia } from './reading'
import css from './shared-media.module.css'

/** So often a chosen tab reads on by itself. */
const PASSES = 10
const TILE = 150
const GRID_ROWS = 12
const ROWS = 30
/** In heights of the list: so near its end it reads on. */
const NEAR_END = 1.5

/**
 * A window 800 wide gives 5 columns. One of 390 would give 2 and is raised to 3, one of 1200 would
 * give 8 and is held at 6.
 */
const useColumns = () => Math.max(3, Math.min(6, Math.floor(useWindowSize().width / TILE)))

/** Reads on until the chosen tab has a screenful, as far as that is reasonable. */
function useFilled(media: ReturnType<typeof useSharedMedia>, tab: MediaTab, wanted: number) {
  const { found, busy, done, error, dig } = media
  const passes = useRef(0)
  const items = useMemo(() => found.filter(({ kind }) => kind === tab), [found, tab])
  // An error ends the reading by itself, or a lost connection would use up the passes in a row.
  // The next dig clears the error.
  const lacks = items.length < wanted && !done && error === null
  // biome-ignore lint/correctness/useExhaustiveDependencies: each tab begins anew
  useEffect(() => {
    // Effects run in the order they are written, so this reset comes before the effect below looks
    // at the count, and a newly chosen tab has its full allowance at once.
    passes.current = 0
  }, [tab])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab that was chosen has passes of its own
  useEffect(() => {
    // A pass turns busy on and off again, which runs this effect anew, so passes follow one
    // another without a loop. With the reader's default of 4 pages a pass, a tab with few finds
    // stops after 10 passes, or 40 pages.
    if (busy || !lacks || passes.current >= PASSES) return
    passes.current += 1
    dig()
  }, [busy, lacks, dig, tab])
  // Asking by hand or by scrolling renews the allowance, so a tab that is still short goes on by
  // itself after this pass. While a pass is running, dig does nothing.
  function more() {
    passes.current = 0
    dig()
  }
  return { items, more }
}

/** Everything that was shared in a chat. */
export function SharedMediaScreen() {
  const id = textOf(useParams().id)
  const { media } = useI18n().text
  return (
    <>
      <ConversationGate id={id} need="member" title={media.title}>
        <SharedMedia chatId={id} />
      </ConversationGate>
      <ScreenGuard on={useKnownProtected(id)} />
    </>
  )
}

function SharedMedia({ chatId }: { chatId: string }) {
  const params = useParams()
  // A missing or unknown tab in the route falls back to photos.
  const tab = MEDIA_TABS.find(each => each === textOf(params.tab)) ?? 'photos'
  const { text } = useI18n()
  const columns = useColumns()
  const media = useSharedMedia(chatId)
  const { found, busy, done, error } = media
  // Photos are wanted by the row, so 4 columns ask for 48 of them; the other tabs ask for 30
  // items.
  const { items, more } = useFilled(media, tab, tab === 'photos' ? GRID_ROWS * columns : ROWS)
  const { open, viewer } = useTiles(chatId, found)
  return (
    <Screen
      title={text.media.title}
      wide={tab === 'photos'}
      top={
        <SegmentTabs
          tabs={MEDIA_TABS.map(key => ({ key, label: text.media[key] }))}
          chosen={tab}
          onChoose={next => router.setParams({ tab: next })}
        />
      }
    >
      <TopOf tab={tab} />
      {items.length > 0 &&
        (tab === 'photos' ? (
          <Tiles items={items} columns={columns} onOpen={open} />
        ) : (
          <LongGroup key={tab} rows={items.map(item => ({ id: item.key, item }))} inset={ROW_PAD}>
            {({ item }) => <MediaRow item={item} chatId={chatId} />}
          </LongGroup>
        ))}
      {!items.length && !busy && error === null && (
        <EmptyState icon="images-outline" title={text.media.emptyTitle} copy={text.media.emptyCopy} />
      )}
      {(busy || !done) && <Foot busy={busy} error={error} onMore={more} />}
      {viewer}
    </Screen>
  )
}

/** Each tab begins at its newest, however far the last one was scrolled. */
function TopOf({ tab }: { tab: MediaTab }) {
  // Read in a component below Screen, because SharedMedia renders Screen itself and could not see
  // a context provided inside it. The layout effect scrolls before the browser paints, so the new
  // tab does not flash at the old position.
  const scroller = use(ScrollerContext)
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each tab
  useLayoutEffect(() => void scroller?.current?.scrollTo(0, 0), [scroller, tab])
  return null
}

type TilesProps = {
  items: readonly SharedMediaItem[]
  columns: number
  onOpen: (item: SharedMediaItem) => void
}

function Tiles({ items, columns, onOpen }: TilesProps) {
  const rows = useMemo(
    () =>
      Array.from({ length: Math.ceil(items.length / columns) }, (_, n) => {
        // Seven items in 3 columns make rows of 3, 3 and 1. Rounding the row count up leaves no
        // row empty, which is why the first tile can be relied on for the id.
        const tiles = items.slice(n * columns, (n + 1) * columns)
        return { id: tiles[0]!.key, tiles }
      }),
    [items, columns],
  )
  // Another number of columns changes what is in the rows, so the key mounts the list afresh
  // instead of carrying over its state.
  return (
    <LongGroup key={columns} rows={rows} bare>
      {({ tiles }) => (
        <div
          className={`${css.grid} ${css.gridRow}`}
          style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}
        >
          {tiles.map(
            item =>
              item.kind !== 'links' && (
                <MediaTile key={item.key} media={item.media} onPress={() => onOpen(item)} />
              ),
          )}
        </div>
      )}
    </LongGroup>
  )
}

type FootProps = { busy: boolean; error: unknown; onMore: () => void }

/** Below what was found: that more is looked for, or the way to look on. */
function Foot({ busy, error, onMore }: FootProps) {
  const { common, media } = useI18n().text
  const trouble = useErrorText(error, common.retry)
  const scroller = use(ScrollerContext)
  // An effect event sees the latest busy, error and onMore, so the scroll listener can stay
  // attached while these change.
  const reach = useEffectEvent(() => {
    const { scrollHeight, scrollTop, clientHeight } = scroller!.current!
    // In a list 800 high this reads on once less than 1200 remains below. After an error scrolling
    // does nothing more, and the press below is the way to try again.
    if (!busy && error === null && scrollHeight - scrollTop - clientHeight < NEAR_END * clientHeight) onMore()
  })
  useEffect(() => {
    const area = scroller?.current
    const look = () => reach()
    area?.addEventListener('scroll', look, { passive: true })
    return () => area?.removeEventListener('scroll', look)
  }, [scroller])
  // This return has to stay below the hooks, which must run whether or not a pass is under way.
  if (busy)
    return (
      <div className={css.note} role="status">
        <Spinner size={18} />
        {media.searching}
      </div>
    )
  // The button also serves a list too short to scroll, where no scroll event would come once the
  // automatic passes are used up.
  return (
    <div>
      {error !== null && <div className={css.note}>{trouble}</div>}
      <Pressable className={css.more} onPress={() => onMore()}>
        {media.more}
      </Pressable>
    </div>
  )
}
