/*
 * Shows a channel or group to someone who may join it. The card is passed in or found by its
 * handle; a channel's posts are then asked for, while a group gets a hint instead. `rowsOf` turns
 * the posts into rows for the message list, and photos open in an album held in the state of
 * `Posts`. The button at the foot joins where needed and hands the conversation's id to
 * `onSubscribed`.
 */
import { type ComponentProps, useEffect, useMemo, useState } from 'react'
import { PhotoViewer } from '@/features/photos/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { useComposerInsets } from '@/lib/layout'
import type { ChannelCard, FeedPost } from '@/lib/messenger/areas/channels'
import { useToday } from '@/lib/today'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { goBack, useEscapeSteps } from '@/router/back'
import { colorForId } from '@/theme/tokens'
import { StatusBadge, useBadgeOf } from '@/ui/badges/StatusBadge'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { ChatBackground } from '@/ui/chat/ChatBackground'
import { HeaderBar, Way } from '@/ui/chat/HeaderBar'
import { MessageList } from '@/ui/chat/MessageList'
import { DaySeparator } from '@/ui/chat/notices'
import { Protected } from '@/ui/chat/Protected'
import type { PreviewProps } from '@/ui/chat-list/slots'
import { Avatar } from '@/ui/kit/Avatar'
import { AdultBadge } from '@/ui/kit/Badge'
import { EmptyState } from '@/ui/kit/EmptyState'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Failed, Loading } from '@/ui/kit/states'
import { focusLatestStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './ChannelPreview.module.css'
import { PreviewPost } from './PreviewPost'
import { firstLetter } from './post-text'

const cards = createFollowed<ChannelCard>({ ask: (api, handle) => api.findChannel(handle) })

/**
 * The key is handle and language with a space between, so each language has its own entry. A
 * handle must hold no space, or the split would cut it.
 */
const previews = createFollowed<readonly FeedPost[]>({
  ask(api, key) {
    const [handle, language] = key.split(' ') as [string, string]
    return api.channelPreview(handle, language)
  },
})

/**
 * One shared array, so that the `useMemo` in `Posts` does not build new rows at each render while
 * there is no value.
 */
const NONE: readonly FeedPost[] = []
/** What the header covers of the posts. */
const ROOM = { top: 30, bottom: 0 }

/** A public channel or group before one joins it: what it is about, its latest posts, and the way in. */
export function ChannelPreview({
  handle,
  card: given,
  embedded = false,
  onClose,
  onSubscribed,
}: PreviewProps) {
  const { text, language } = useI18n()
  const { channels } = text
  const found = useFollowed(cards, handle, !given)
  const card = given ?? found.value
  const isChannel = card?.kind === 'channel'
  // Before a card is there the key would read `undefined en`; the last argument is false then, and
  // for groups as well.
  const posts = useFollowed(previews, `${card?.handle} ${language}`, isChannel)
  const close = () => {
    onClose?.()
    return true
  }
  useEscapeSteps([close], onClose !== undefined)
  // Closed, it leaves the keyboard in the list beside it.
  useEffect(() => (embedded ? focusLatestStop : undefined), [embedded])

  // A page should have one `main`, so as a part of another screen the preview is a section.
  const Element = embedded ? 'section' : 'main'
  // Only a network error without a value counts: posts already there stay on screen when a later
  // request fails. Retry goes to the request that failed, the card's before the posts'.
  const offline = [found, posts].find(({ value, error }) => value === null && isNetworkError(error))
  // The failure is tested first, so a lost connection does not pass as an unknown channel. Other
  // errors fall through once loading ends: for the card to the not-found text, for the posts to an
  // empty list.
  return (
    <Element
      className={`${css.preview} ${embedded ? '' : css.whole}`}
      aria-label={card?.title ?? `@${handle}`}
    >
      <ChatBackground />
      <div className={css.head}>
        <Head handle={handle} card={card} embedded={embedded} onClose={onClose} />
      </div>
      {offline ? (
        <Failed error={offline.error} onRetry={offline.reload} />
      ) : (!card && found.loading) || (isChannel && posts.loading) ? (
        <Loading />
      ) : card ? (
        <Posts card={card} posts={posts.value ?? NONE} />
      ) : (
        <EmptyState icon="megaphone-outline" title={channels.notFound} copy={channels.notFoundCopy} />
      )}
      {card && <Join {...{ card, embedded, onSubscribed }} />}
    </Element>
  )
}

type HeadProps = Pick<PreviewProps, 'handle' | 'embedded' | 'onClose'> & { card: ChannelCard | null }

function Head({ handle, card, embedded, onClose }: HeadProps) {
  const { chat } = useI18n().text
  const { members, subscribers } = useFormat()
  // Null without a card, which leaves the line under the name empty.
  const count = card && (card.kind === 'group' ? members : subscribers)(card.subscribers)
  return (
    <HeaderBar>
      {!embedded && <Way icon="chevron-back" label={chat.back} onPress={() => goBack()} />}
      <div className={css.identity}>
        <CardAvatar card={card} size={40} />
        <div className={css.names}>
          <Txt variant="bodyStrong" role="heading" aria-level={1} numberOfLines={1}>
            {card?.title ?? `@${handle}`}
          </Txt>
          <Txt variant="caption" tone="muted" numberOfLines={1}>
            {count}
          </Txt>
        </div>
      </div>
      {onClose && <Way icon="close" label={chat.closeChat} onPress={onClose} />}
    </HeaderBar>
  )
}

type AvatarProps = { card: ChannelCard | null; size: number; otherwise?: string }

/**
 * Without a card it has the accent colour and counts as a channel, since an undefined kind is not
 * `group`.
 */
const CardAvatar = ({ card, size, otherwise }: AvatarProps) => (
  <Avatar
    size={size}
    label={firstLetter(card?.title ?? '', otherwise)}
    color={card ? colorForId(card.id) : 'var(--accent)'}
    url={card?.avatarUrl}
    group={card?.kind === 'group'}
    channel={card?.kind !== 'group'}
  />
)

type Row =
  | { kind: 'post'; key: string; post: FeedPost }
  | { kind: 'day'; key: string; label: string }
  | { kind: 'hint' | 'intro'; key: string }

const keyOf = ({ key }: Row) => key

/** Newest first: each day's name stands above its first post, and what the channel is about above all. */
function rowsOf(posts: readonly FeedPost[], dayLabel: (time: string) => string): Row[] {
  // Posts come newest first, so a day's name follows the oldest post of that day. Two posts of
  // Tuesday and one of Monday give post, post, Tuesday, post, Monday, intro. The last post has no
  // older one and so always brings a day.
  const rows = posts.flatMap((post, index): Row[] => {
    const older = posts[index + 1]
    const label = dayLabel(post.createdAt)
    const isFirst = !older || dayLabel(older.createdAt) !== label
    const shown: Row = { kind: 'post', key: post.id, post }
    // The day's key comes from its oldest post, so newer posts of the same day leave it unchanged.
    return isFirst ? [shown, { kind: 'day', key: `day-${post.id}`, label }] : [shown]
  })
  if (!posts.length) rows.push({ kind: 'hint', key: 'hint' })
  return [...rows, { kind: 'intro', key: 'intro' }]
}

type Album = ComponentProps<typeof PhotoViewer>['album']

/**
 * The cover's details go with the first photo only, and where the cover's url is empty the photo's
 * own is used. The album starts at index 0.
 */
function albumOf({ photos, cover }: FeedPost): Album {
  return {
    index: 0,
    photos: photos.map((url, index) =>
      index === 0 && cover ? { ...cover, url: cover.url || url } : { url },
    ),
  }
}

function Posts({ card, posts }: { card: ChannelCard; posts: readonly FeedPost[] }) {
  const { channels } = useI18n().text
  const { dayLabel } = useFormat()
  const today = useToday()
  // The card may have been found a while ago.
  const guarded = posts[0]?.protected ?? card.protected ?? false
  const [album, setAlbum] = useState<Album>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another day has other names
  const rows = useMemo(() => rowsOf(posts, dayLabel), [posts, dayLabel, today])
  // Opening or closing an album renders `Posts` again. The memo keeps this function the same then,
  // as neither the card nor the texts have changed.
  const draw = useMemo(
    () => (row: Row) => {
      if (row.kind === 'post')
        return <PreviewPost post={row.post} onPhotos={post => setAlbum(albumOf(post))} />
      if (row.kind === 'day') return <DaySeparator label={row.label} />
      if (row.kind === 'intro') return <Intro card={card} />
      // Only the hint is left here. A group has it in place of posts, a channel when its list is
      // empty.
      return (
        <Txt className={css.hint} variant="callout" tone="muted">
          {card.kind === 'group' ? channels.joinToRead : channels.previewEmpty}
        </Txt>
      )
    },
    [card, channels],
  )
  return (
    <Protected on={guarded}>
      <div className={css.list}>
        <MessageList rows={rows} keyOf={keyOf} room={ROOM} feed>
          {draw}
        </MessageList>
        <PhotoViewer album={album} locked={guarded} onClose={() => setAlbum(null)} />
      </div>
    </Protected>
  )
}

/** What the channel is about. */
function Intro({ card }: { card: ChannelCard }) {
  const { privacy } = useI18n().text
  const badge = useBadgeOf(card.id)
  return (
    <div className={css.intro}>
      <CardAvatar card={card} size={72} otherwise="?" />
      <Txt variant="headline" numberOfLines={2}>
        {card.title}
      </Txt>
      <span className={css.marks}>
        <Txt variant="callout" tone="muted">
          @{card.handle}
        </Txt>
        <VerifiedBadge conversationId={card.id} explain />
        {card.adult && <AdultBadge label={privacy.badge} />}
        {badge && <StatusBadge code={badge} />}
      </span>
      {card.description && <Txt variant="callout">{card.description}</Txt>}
    </div>
  )
}

type JoinProps = Pick<PreviewProps, 'embedded' | 'onSubscribed'> & { card: ChannelCard }

function Join({ card, embedded = false, onSubscribed }: JoinProps) {
  const api = useMessenger()
  const { channels } = useI18n().text
  const { attempt, busy } = useAttempt()
  const { barPad } = useComposerInsets(embedded)
  const isGroup = card.kind === 'group'
  const way = isGroup ? channels.join : channels.subscribe
  // The title for a failed attempt: a group reuses the button's label, a channel has a text of its
  // own.
  const title = isGroup ? way : channels.subscribeFailed
  // Someone who has joined already sends no request, and the card's id is enough. If the request
  // throws, neither the haptic signal nor `onSubscribed` follows.
  async function enter() {
    const id = card.joined ? card.id : await api.subscribeChannel(card.handle)
    haptics.success()
    onSubscribed(id)
  }
  return (
    <div className={css.foot} style={{ paddingBottom: barPad }}>
      <PrimaryButton
        label={card.joined ? channels.openChannel : way}
        loading={busy !== null}
        onPress={() => void attempt(enter, { title, mark: 'enter' })}
      />
    </div>
  )
}
