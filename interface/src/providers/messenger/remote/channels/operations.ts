/*
 * Carries out what the app asks of channels: making, finding and following them, the feed, badges
 * and the mirror. Most of it goes through call, which rejects on a refusal, and change, which does
 * the same but gives nothing back; rows then pass through cardOf or feedPostsOf. Servers may lack
 * newer functions or parameters, so some calls offer several forms and some take a missing
 * function for an empty list or null. Hiding a channel writes to its table directly.
 */
import type { ChannelCard, ChannelStats, ChannelsApi } from '@/lib/messenger/areas/channels'
import { answerOf, answerOfAny, where } from '@/providers/messenger/remote/core/answer'
import { avatarUrl } from '@/providers/messenger/remote/core/avatars'
import type { Row } from '@/providers/messenger/remote/core/live'
import { missingFunction, rpcFailure } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { setColumns } from '@/providers/messenger/remote/core/settings'
import { coversOf, feedPostsOf } from './feed-posts'
import { badgeStateOf, feedStateOf, mirrorOf } from './states'

const FEED_PAGE = 40
const PREVIEW_PAGE = 20

export function operations(remote: Remote) {
  const { db, me } = remote
  const call = (name: string, given: object = {}) => answerOf(db.rpc(name, given))

  // Awaits the answer only for its refusal and drops the value, so callers can't come to depend on
  // what the function returns.
  async function change(name: string, given: object): Promise<void> {
    await call(name, given)
  }

  // The forms are sets of parameters for one function, given from the fullest to the plainest, so
  // a server that knows fewer parameters still finds one that fits.
  const callAny = (name: string, forms: object[]) => answerOfAny(form => db.rpc(name, form), forms)

  // A kind other than 'group' counts as a channel, and missing flags count as false, so a row
  // without can_post lets nobody post.
  const cardOf = (row: Row): ChannelCard => ({
    id: row.id,
    handle: row.handle,
    kind: row.kind === 'group' ? 'group' : 'channel',
    title: row.title,
    description: row.description ?? '',
    avatarUrl: avatarUrl(db, row.avatar_path),
    subscribers: row.subscribers ?? 0,
    joined: Boolean(row.joined),
    canPost: Boolean(row.can_post),
    adult: Boolean(row.adult),
    protected: Boolean(row.protected),
  })
  const cards = (rows: Row[]) => rows.map(cardOf)

  // These two columns are the whole key of a hidden channel: the same pair is written when hiding
  // and matched when showing.
  const hidden = (conversationId: string) => ({ user_id: me.id, conversation_id: conversationId })

  return {
    async createChannel(title, handle, description, isPublic = true, language) {
      const oldest = { p_title: title, p_handle: handle, p_description: description }
      const base = { ...oldest, p_public: isPublic }
      // Unused forms are empty lists that flat removes. A public channel with a language gives
      // three forms, a private one without a language only base: the oldest form can't say that a
      // channel is private, so it must not be tried for one.
      const forms = [language ? { ...base, p_language: language } : [], base, isPublic ? oldest : []].flat()
      return callAny('create_channel', forms).catch(error => {
        throw rpcFailure(error)
      })
    },
    setChannelComments: (conversationId, off) => setColumns(db, conversationId, { comments_off: off }),
    setChannelLanguage: (conversationId, language) =>
      change('set_channel_language', { p_conversation: conversationId, p_language: language }).catch(
        error => {
          throw rpcFailure(error)
        },
      ),

    findChannel: async handle => {
      // The function answers with rows; no row means that no such channel was found, and gives
      // null.
      const [row] = await call('find_channel', { p_handle: handle })
      return row ? cardOf(row) : null
    },
    searchChannels: async query => cards(await call('search_channels', { p_query: query })),
    featuredChannels: async () => cards(await call('featured_channels')),
    subscribeChannel: handle => call('subscribe_channel', { p_handle: handle }),
    unsubscribeChannel: id => change('unsubscribe_channel', { p_conversation: id }),

    async browseFeed(language, feed) {
      const oldest = { p_limit: FEED_PAGE }
      const base = { ...oldest, p_language: language }
      // With feed 'all' and language 'en' the first form has all three parameters, the second
      // drops the feed and the last keeps just the limit of 40. The plainer the form that fits,
      // the less the result is narrowed to what was asked.
      const forms = [feed ? { ...base, p_feed: feed } : [], base, oldest].flat()
      return feedPostsOf(remote, await callAny('browse_feed', forms).catch(where(missingFunction, [])))
    },
    async channelPreview(handle, language) {
      const given = { p_handle: handle, p_language: language, p_limit: PREVIEW_PAGE }
      return feedPostsOf(remote, await call('channel_preview', given).catch(where(missingFunction, [])))
    },
    async channelStats(id, days = 14) {
      const stats: ChannelStats | null = await call('channel_stats', { p_conversation: id, p_days: days })
      if (!stats) return null
      // Posts without a photo add nothing, and a photo used by several posts is asked for once.
      const photos = [...new Set(stats.top.flatMap(({ photo }) => photo ?? []))]
      // Pictures are an extra here: if their links fail, the numbers are still returned and the
      // posts have an undefined cover.
      const covers = await coversOf(remote, photos).catch(() => new Map())
      const top = stats.top.map(post => (post.photo ? { ...post, cover: covers.get(post.photo) } : post))
      return { ...stats, top }
    },
    feedReact: (id, on) => change('feed_react', { p_message: id, p_on: on }),
    async hideFeedChannel(id) {
      // Hiding an already hidden channel meets the same key and updates that row instead of
      // failing on a duplicate.
      const { error } = await db
        .from('feed_hidden')
        .upsert(hidden(id), { onConflict: 'user_id,conversation_id' })
      if (error) throw error
    },
    async showFeedChannel(id) {
      // Both columns must match, so only my own entry for this channel goes; deleting one that
      // isn't there is no error.
      const { error } = await db.from('feed_hidden').delete().match(hidden(id))
      if (error) throw error
    },
    hiddenFeedChannels: async () =>
      cards(await call('hidden_feed_channels').catch(where(missingFunction, []))),

    channelFeedState: async id => {
      // Only a missing function turns into null. Other refusals, such as not_admin, still reject,
      // so the caller can tell them apart.
      const state = call('channel_feed_state', { p_conversation: id }).then(feedStateOf)
      return state.catch(where(missingFunction, null))
    },
    requestChannelFeed: async id => feedStateOf(await call('request_channel_feed', { p_conversation: id })),
    setChannelInFeed: (id, inFeed) =>
      change('set_channel_in_feed', { p_conversation: id, p_in_feed: inFeed }),

    // Without an id p_conversation is sent as null, and requestBadge and dropBadge do the same, so
    // the three agree on whose badge is meant.
    badgeState: async (id = null) => {
      const state = call('badge_state', { p_conversation: id }).then(badgeStateOf)
      return state.catch(where(missingFunction, null))
    },
    requestBadge: async (badge, link, note, id = null) =>
      badgeStateOf(
        await call('request_badge', { p_badge: badge, p_link: link, p_note: note, p_conversation: id }),
      ),
    dropBadge: async (id = null) => badgeStateOf(await call('drop_badge', { p_conversation: id })),
    async badgesFor(ids) {
      // No ids, no request. Otherwise the result is keyed by id, and a failed call gives an empty
      // object, because the error isn't read and badges are then simply not shown.
      if (!ids.length) return {}
      const { data } = await db.rpc('badges_for', { p_ids: ids })
      return Object.fromEntries((data ?? []).map(({ id, badge }: Row) => [id, badge]))
    },

    async tgMirror(id) {
      const { data } = await db.rpc('tg_mirror_get', { p_conversation: id })
      // Takes a single row, a list of rows or null alike: each becomes a list, and its first entry
      // counts. A refusal leaves data empty and so gives null too.
      const [row] = [data ?? []].flat()
      return row ? mirrorOf(row) : null
    },
    setTgMirror: async (id, channel) =>
      String(await call('tg_mirror_set', { p_conversation: id, p_channel: channel })),
    removeTgMirror: id => change('tg_mirror_remove', { p_conversation: id }),
  } satisfies Partial<ChannelsApi>
}
