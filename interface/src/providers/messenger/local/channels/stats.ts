/*
 * Makes the statistics page of a channel out of invented numbers and real posts. Daily views
 * follow a fixed pattern and the total is their sum, so the two agree for whatever number of days
 * is asked. The top list shows the channel's latest visible posts with made-up views, or two
 * samples when there are none.
 */
import type { ChannelStats, ChannelsApi } from '@/lib/messenger/areas/channels'
import { cutText } from '@/lib/text/cut'
import { type DemoServices, isoOf, isUnexpired } from '@/providers/messenger/local/core/services'

const DAYS = 14
const DAY_MS = 86_400_000
const TOP = 5
const SHORT = 100
const LONG = 400

type Top = ChannelStats['top'][number]

/** Nobody reads the demo's posts but me: the figures are made up. */
export function stats({ adminConversation, messages, viewOf }: DemoServices) {
  // Runs from the oldest day to today: with 14 days, place 0 is 13 days ago. Views go 4, 11, 7 and
  // so on, between 4 and 14.
  const dailyOf = (days: number) =>
    Array.from({ length: days }, (_, at) => ({
      day: isoOf(Date.now() - (days - 1 - at) * DAY_MS).slice(0, 10),
      views: 4 + ((7 * at) % 11),
    }))

  const sample = (id: string, kind: string, text: string, views: number): Top => ({
    id,
    at: isoOf(Date.now()),
    kind,
    text,
    body: text,
    photo: null,
    views,
  })

  // Takes the last five posts and turns them round, so views fall by place: 30, 25, 20, 15, 10.
  function topOf(conversationId: string): Top[] {
    const posts = messages
      .of(conversationId)
      .filter(post => !post.deleted && !post.system && isUnexpired(post))
    return posts
      .slice(-TOP)
      .reverse()
      .map((post, place) => {
        const { id, body, createdAt, sticker, attachments = [] } = viewOf(post)
        // The first image, wherever it stands, while kind follows the first attachment: a post can
        // be a 'video' and still have a photo.
        const photo = attachments.find(({ kind }) => kind === 'image')
        const { url, previewUrl, previewPath } = photo ?? {}
        return {
          id,
          at: createdAt,
          kind: sticker ? 'sticker' : (attachments[0]?.kind ?? 'text'),
          text: cutText(body.split('\n')[0]!, 0, SHORT),
          body: cutText(body, 0, LONG),
          photo: photo?.path ?? null,
          ...(url && { cover: { path: photo?.path ?? id, url, previewUrl, previewPath } }),
          views: 30 - 5 * place,
        }
      })
  }

  return {
    async channelStats(conversationId, days = DAYS) {
      // Called only for its check: whoever isn't an admin is refused before anything is worked
      // out.
      adminConversation(conversationId)
      const daily = dailyOf(days)
      const top = topOf(conversationId)
      return {
        days,
        subscribers: 66,
        joined: 12,
        posts: 7,
        views: daily.reduce((sum, { views }) => sum + views, 0),
        reach: 9,
        daily,
        top: top.length
          ? top
          : [sample('m1', 'text', 'Первая запись', 18), sample('m2', 'image', 'Фото с прогулки', 12)],
      }
    },
  } satisfies Partial<ChannelsApi>
}
