/*
 * Adds the post queue to the chat screen: a banner over the composer for those who may publish in
 * a channel, a suggest button in place of the composer for its readers, and handlers for the
 * matching chat rows. The predicates `publishes` and `maySuggest` read the chat's current state
 * and decide which view appears. They demand opposite values of `canPost`, so the two never show
 * together. The views themselves only open the queue or the suggestion screen.
 */
import { useI18n } from '@/i18n/i18n'
import { useComposerInsets } from '@/lib/layout'
import type { ChannelQueues } from '@/lib/messenger/areas/postQueue'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { router } from '@/router/router'
import { Glass } from '@/ui/backdrop/Glass'
import { type ChatBody, type ChatNow, useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import { chatPart } from '@/ui/chat/parts'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './chat-part.module.css'

/**
 * Follows both counts per channel; unlike a source with `listen`, it names no news of its own that
 * would trigger another read.
 */
const queues = createFollowed<ChannelQueues>({
  ask: (api, id) => api.channelQueues(id),
})

/**
 * Without a `tab` the choice of the tab is left to the queue screen.
 */
const openQueue = ({ id }: ChatBody, tab?: string) =>
  router.push({ pathname: '/post-queue/[id]', params: { id, tab } })
const openSuggest = ({ id }: ChatBody) => router.push({ pathname: '/suggest/[id]', params: { id } })

const publishes = ({ conversation }: ChatNow) =>
  conversation?.kind === 'channel' && conversation.canPost === true

/**
 * `canPost` must be exactly false: while it is undefined, neither this nor `publishes` holds, so
 * nothing flashes up before the right is known. The reader must also have a role in the channel.
 */
const maySuggest = ({ conversation }: ChatNow) =>
  conversation?.kind === 'channel' &&
  conversation.canPost === false &&
  !conversation.frozen &&
  conversation.suggestionsOn === true &&
  conversation.myRole !== undefined

/** Over the composer of a channel, while something waits there. */
function QueueBanner() {
  const body = useBody()
  const { text, fill } = useI18n()
  const { value } = useFollowed(queues, body.id)
  const { composerEdge } = useComposerInsets(body.embedded)
  // Hides the banner until the counts are loaded and when both are 0. With 0 suggestions and 3
  // scheduled it shows and opens `scheduled`; with 2 and 3 it opens `suggested`, as suggestions
  // come first.
  if (!value?.suggestions && !value?.scheduled) return null
  const { suggestions, scheduled } = value
  return (
    <Glass className={css.banner} style={{ marginInline: composerEdge }} radius={20}>
      <Pressable
        className={css.open}
        onPress={() => openQueue(body, suggestions ? 'suggested' : 'scheduled')}
      >
        <Icon name="calendar-outline" size={18} color="var(--brand)" />
        <Txt className={css.words} variant="calloutStrong" numberOfLines={1}>
          {fill(text.postQueue.banner, { suggested: suggestions, scheduled })}
        </Txt>
        <Icon name="chevron-forward" size={17} color="var(--text-faint)" />
      </Pressable>
    </Glass>
  )
}

/** In place of the composer, for readers of a channel that wants their posts. */
function SuggestBar() {
  const body = useBody()
  const { postQueue } = useI18n().text
  const { barPad, composerEdge } = useComposerInsets(body.embedded)
  return (
    <div className={measures.composer} style={{ paddingInline: composerEdge, paddingBottom: barPad }}>
      <Pressable className={css.suggest} onPress={() => openSuggest(body)}>
        <Icon name="create-outline" size={18} />
        {postQueue.suggest}
      </Pressable>
    </div>
  )
}

/**
 * The banner gives way while a reply or an edit is under way in the composer.
 */
export const part = chatPart({
  Bar: { queue: { when: now => publishes(now) && !now.reply && !now.editing, View: QueueBanner } },
  Foot: { suggest: { when: maySuggest, View: SuggestBar } },
  // The queue handler is handed over for any chat, but the one for suggesting is undefined unless
  // `maySuggest` holds at the moment of the call.
  chatRows: body => ({
    on: {
      postQueue: () => openQueue(body),
      suggest: maySuggest(body.now()) ? () => openSuggest(body) : undefined,
    },
  }),
})
