/*
 * Runs a channel from both sides: Ann owns it and posts an album and a film, Bob reads, hides,
 * follows and leaves it. Everything works on the one channel made before the tests, and they run
 * in order, so the second relies on Bob not following yet and on the channel being shown again.
 * Besides plain results they check what a server without some functions gives, and what someone
 * who isn't an admin is refused.
 */
import { beforeAll, expect, it } from 'vitest'
import { twoPeople } from './core/testing'

const here = twoPeople()

/**
 * Starts with the bytes of a JPEG, so the file passes for a picture by its content; the letter
 * tells one photo from another.
 */
const bytes = (letter: string) => btoa(`\xff\xd8\xff\xe0${letter.repeat(300)}`)
const photo = (letter: string) => ({
  uri: 'blob:gone',
  base64: bytes(letter),
  mime: 'image/jpeg',
  width: 4,
  height: 3,
  preview: { base64: bytes('small'), width: 2, height: 1 },
})
const film = () => {
  const data = Buffer.alloc(500, 'film')
  // Writes the opening ftyp box of an MP4 over the filler, so the content agrees with the declared
  // type. The length stays 500, as size says below.
  data.write('\0\0\0\x18ftypmp42', 0, 'latin1')
  const poster = new Blob([Buffer.from(bytes('p'), 'base64')])
  return {
    uri: 'blob:film',
    mime: 'video/mp4',
    width: 640,
    height: 360,
    durationMs: 1500,
    size: 500,
    file: new Blob([data], { type: 'video/mp4' }),
    poster: { uri: 'blob:poster', width: 64, height: 36, file: poster },
  }
}

let news: string
beforeAll(async () => {
  const { ann, server } = here
  news = await ann.api.createChannel('News', 'news', 'All of it', true, 'en')
  // The approval is written straight into the database; channelFeedState later reads it as
  // 'approved'.
  await server.own(query => query("insert into app.admissions values ($1, 'approved')", [news]))
  // The album goes first and the film second, and the feed lists the newest first, which is why
  // the tests take the film from place 0 and the album from place 1.
  await ann.api.sendAlbum(news, [photo('a'), photo('b')], 'Two photos')
  await ann.api.sendVideo(news, film(), 'A film')
})

it('shows the posts of a channel to those who don’t follow it, with their pictures', async () => {
  const { bob, server } = here
  const [video, photos] = await bob.api.browseFeed('en', 'all')
  const channel = {
    conversationId: news,
    handle: 'news',
    title: 'News',
    joined: false,
    subscribers: 1,
    comments: 0,
  }
  expect(photos).toMatchObject({ ...channel, body: 'Two photos', kind: 'image', views: 0, liked: false })
  const { cover } = photos!
  // The first photo and the cover share one link, as both are looked up by the same path.
  expect(photos!.photos).toEqual([cover!.url, expect.stringContaining('/sign/attachments/')])
  // A link may look right and still lead nowhere, so each is really fetched.
  for (const url of [...photos!.photos, cover!.previewUrl!, video!.video!.posterUrl!])
    expect((await fetch(url)).status).toBe(200)
  expect(video).toMatchObject({ ...channel, kind: 'video', photos: [], video: { durationMs: 1500 } })
  expect(await bob.api.channelPreview('news', 'en')).toEqual([video, photos])

  expect(await bob.api.seePosts([photos!.id])).toEqual([{ id: photos!.id, views: 1 }])
  await bob.api.feedReact(photos!.id, true)
  // Views are added up a moment later.
  await expect
    .poll(async () => (await bob.api.browseFeed('en', 'en'))[1])
    .toEqual({ ...photos, views: 1, likes: 1, liked: true })

  // Hiding twice must neither fail nor list the channel twice.
  await bob.api.hideFeedChannel(news)
  await bob.api.hideFeedChannel(news)
  expect([await bob.api.browseFeed('en', 'all'), await bob.api.hiddenFeedChannels()]).toMatchObject([
    [],
    [{ id: news, title: 'News', joined: false }],
  ])
  await bob.api.showFeedChannel(news)
  // From here the server acts as one that lacks these functions: lists come back empty and states
  // null, without an error.
  server.hide('hidden_feed_channels()', 'channel_preview()', 'channel_feed_state()', 'badge_state()')
  expect(await Promise.all([bob.api.hiddenFeedChannels(), bob.api.channelPreview('news', 'en')])).toEqual([
    [],
    [],
  ])
  expect([await bob.api.channelFeedState(news), await bob.api.badgeState()]).toEqual([null, null])
})

it('follows a channel and runs one’s own', async () => {
  const { ann, bob } = here
  // The handle is found with an @ and a capital letter too, and the answer is the id of the
  // conversation.
  expect(await bob.api.subscribeChannel('@News')).toBe(news)
  expect(await bob.api.findChannel('news')).toMatchObject({ joined: true, canPost: false, subscribers: 2 })
  // True means comments off. Bob follows the channel but doesn't run it, so both calls are
  // refused; the state rejects here, where a missing function gave null.
  await expect(bob.api.setChannelComments(news, true)).rejects.toThrow('not_admin')
  await expect(bob.api.channelFeedState(news)).rejects.toMatchObject({ message: 'not_admin' })
  expect((await ann.api.browseFeed('en'))[0]!.comments).toBe(0)
  await ann.api.setChannelComments(news, true)
  await ann.api.setChannelLanguage(news, 'kk')
  expect(await bob.api.getConversation(news)).toMatchObject({
    commentsOff: true,
    language: 'kk',
    canPost: false,
  })
  // Null means that comments are off, as opposed to the 0 above, which means none yet.
  expect((await ann.api.browseFeed('en'))[0]!.comments).toBeNull()

  await ann.api.setChannelInFeed(news, false)
  expect(await ann.api.channelFeedState(news)).toMatchObject({
    status: 'approved',
    inFeed: false,
    checklist: { posts: 2, needPosts: 10, hasDescription: true, hasAvatar: false },
  })
  // This inFeed stays true though setChannelInFeed was just given false, so it isn't the flag of
  // the same name in channelFeedState.
  expect(await ann.api.badgeState(news)).toEqual({
    badge: null,
    request: null,
    checklist: { kind: 'channel', inFeed: true },
  })
  // A whole link is accepted, and only its last part is kept as the channel's name.
  const code = await ann.api.setTgMirror(news, 'https://example.com/outside')
  expect(await ann.api.tgMirror(news)).toEqual({
    channel: 'outside',
    code,
    verified: false,
    posted: 0,
    error: null,
  })
  await ann.api.removeTgMirror(news)
  expect([await ann.api.tgMirror(news), await bob.api.tgMirror(news)]).toEqual([null, null])
  await bob.api.unsubscribeChannel(news)
  expect(await bob.api.findChannel('news')).toMatchObject({ joined: false })
})
