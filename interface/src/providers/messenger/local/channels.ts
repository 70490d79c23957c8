/*
 * Puts the channel part of the local API together: finding, feed, badges and stats share one
 * services object, and creation, settings and mirrors are added here. A new channel is stored only
 * after its checks have passed. Settings go through one helper that lets admins in and persists
 * afterwards. Mirrors are kept in memory alone, and are forgotten when the account is left.
 */
import { cleanHandle } from '@/lib/links/handle'
import { isChannelLanguage } from '@/lib/media-kinds/channel-languages'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { ChannelMirror, ChannelsApi } from '@/lib/messenger/areas/channels'
import { uniqueNow } from '@/lib/messenger/clock'
import { cutText } from '@/lib/text/cut'
import { badges } from './channels/badges'
import { feed } from './channels/feed'
import { finding } from './channels/finding'
import { stats } from './channels/stats'
import { assignHandle } from './core/handles'
import { type DemoConversation, ME } from './core/records'
import { type DemoServices, isoOf } from './core/services'

const SHORTEST_TITLE = 2
const LONGEST_TITLE = 48
const LONGEST_DESCRIPTION = 300

// They outlive the API object, which a new name replaces.
const mirrors = new Map<string, ChannelMirror>()
onAccountLeft(() => mirrors.clear())

/**
 * Padding comes before cutting, so the code has six hex digits whatever the number: 0x1a2b becomes
 * '00001a2b' and then '001a2b'.
 */
const proof = () =>
  `velmo-${crypto.getRandomValues(new Uint32Array(1))[0]!.toString(16).padStart(8, '0').slice(2)}`

export function channels(services: DemoServices) {
  const { state, persist } = services

  /** Only admins change a channel: whoever isn't one changes nothing. */
  function change(conversationId: string, apply: (channel: DemoConversation) => void) {
    const channel = services.conversationOf(conversationId)
    if (!channel || !services.isAdmin(channel)) return
    // If apply throws, persist is never reached, so a refused setting isn't written.
    apply(channel)
    persist()
  }

  return {
    ...finding(services),
    ...feed(services),
    ...badges(services),
    ...stats(services),
    async createChannel(typedTitle, handle, description, isPublic = true, language = null) {
      const title = typedTitle.trim()
      if (title.length < SHORTEST_TITLE || title.length > LONGEST_TITLE) throw new Error('bad_title')
      if (language && !isChannelLanguage(language)) throw new Error('bad_language')
      const now = uniqueNow()
      // feedStatus has to be set: the feed takes a channel without one as approved, and a new
      // channel would get in without asking.
      const channel: DemoConversation = {
        id: `ch-${now}`,
        kind: 'channel',
        title,
        description: cutText(description.trim(), 0, LONGEST_DESCRIPTION),
        isPublic,
        language: language || null,
        memberIds: [ME],
        roles: { [ME]: 'owner' },
        updatedAt: isoOf(now),
        readAt: isoOf(now),
        feedStatus: 'none',
      }
      // This throws when the handle is taken, so it must come before the push. A closed channel
      // ignores the handle it was given.
      if (isPublic) assignHandle(services, channel, cleanHandle(handle))
      state.conversations.push(channel)
      persist()
      return channel.id
    },
    async setChannelComments(conversationId, off) {
      change(conversationId, channel => {
        channel.commentsOff = off
      })
    },
    async setChannelLanguage(conversationId, language) {
      change(conversationId, channel => {
        // Only admins get these errors; for others change returns before this runs.
        if (channel.kind !== 'channel') throw new Error('not_a_channel')
        if (!isChannelLanguage(language)) throw new Error('bad_language')
        channel.language = language
      })
    },
    tgMirror: async conversationId => mirrors.get(conversationId) ?? null,
    async setTgMirror(conversationId, address) {
      const channel = address.slice(address.lastIndexOf('/') + 1).replace(/^@/, '')
      const code = proof()
      mirrors.set(conversationId, { channel, code, verified: false, posted: 0, error: null })
      return code
    },
    removeTgMirror: async conversationId => void mirrors.delete(conversationId),
  } satisfies Partial<ChannelsApi>
}
