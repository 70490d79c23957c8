/*
 * Tests the channel part of the local API against the demo data it starts with: finding, joining
 * and creating channels, then the feed with its languages, hearts, comments and admission. Every
 * test works on a new API made without localStorage. Ids such as c-almaty or m9 and the expected
 * counts belong to that demo data, so a change there has to be followed here.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLocalApi, type LocalApi } from './api'

let api: LocalApi

beforeEach(() => {
  vi.stubGlobal('localStorage', undefined)
  api = createLocalApi({ id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const listed = async () => (await api.listConversations()).map(({ id }) => id)

it('finds public channels by a part of their name or address, but no groups and none that are closed', async () => {
  const found = async (query: string) => (await api.searchChannels(query)).map(({ id }) => id)
  // The space, the @ and the capitals are cleaned away before the search, so this matches the
  // beginning of almaty_today.
  expect(await found(' @Almaty_T')).toEqual(['c-almaty'])
  expect(await found('о')).toEqual(['c-almaty', 'c-kitchen', 'c-tech'])
  // A bare @ leaves nothing to look for once it is cleaned, and that must give an empty list, not
  // every channel.
  expect([await found('@'), await found('Семья')]).toEqual([[], []])
})

it('leaves a channel and comes back by its address, with all its posts', async () => {
  // Read before leaving, to compare with what is there after coming back.
  const posts = await api.listMessages('c-almaty')
  await api.unsubscribeChannel('c-almaty')
  expect(await listed()).not.toContain('c-almaty')
  expect(await api.findChannel(' @ALMATY_today ')).toMatchObject({ id: 'c-almaty', joined: false })

  expect(await api.subscribeChannel('almaty_today')).toBe('c-almaty')
  // Subscribers are the length of the member list, so these 3 include me again.
  expect(await api.findChannel('almaty_today')).toMatchObject({ joined: true, subscribers: 3 })
  expect(await api.listMessages('c-almaty')).toEqual(posts)
  await expect(api.subscribeChannel('nobody')).rejects.toThrow('no_channel')
})

it('lets everybody leave but the owner', async () => {
  await expect(api.leaveGroup('c-product')).rejects.toThrow('owner_cannot_leave')
  await api.leaveGroup('c-family')
  expect(await listed()).toHaveLength(8)
})

it('makes a channel of mine, or says what is wrong and leaves nothing behind', async () => {
  const before = await listed()
  await expect(api.createChannel('N', 'news', '')).rejects.toThrow('bad_title')
  await expect(api.createChannel('News', 'Ab', '')).rejects.toThrow('bad_handle')
  await expect(api.createChannel('News', 'almaty_today', '')).rejects.toThrow('handle_taken')
  await expect(api.createChannel('News', 'news', '', true, 'ky')).rejects.toThrow('bad_language')
  // Title and language are checked before the channel is built, and a taken handle throws before
  // it is stored, so none of the four attempts may show up in the list.
  expect(await listed()).toEqual(before)

  const id = await api.createChannel(' News ', ' @My_News', ' All of it ', true, 'kk')
  expect(await api.findChannel('my_news')).toMatchObject({
    id,
    title: 'News',
    description: 'All of it',
    joined: true,
    canPost: true,
  })
  // A closed channel gets no handle even though one is passed, which is why looking for it gives
  // null.
  const closed = await api.createChannel('Closed', 'closed', '', false)
  expect([await listed(), await api.findChannel('closed')]).toEqual([
    expect.arrayContaining([id, closed]),
    null,
  ])
})

const feed = async (option?: string) => (await api.browseFeed('ru', option)).map(({ id }) => id)

it('shows the newest posts of open channels, by language, but none of a hidden channel', async () => {
  const all = await api.browseFeed('ru', 'all')
  // The expected order is made from the result itself, so the test doesn't depend on the dates of
  // the demo posts.
  expect(all.map(({ createdAt }) => createdAt)).toEqual(
    all
      .map(({ createdAt }) => createdAt)
      .toSorted()
      .toReversed(),
  )
  expect(all.find(({ id }) => id === 'm16')).toMatchObject({
    kind: 'image',
    photos: [{}, {}].map(() => expect.any(String)),
  })
  expect(all.find(({ id }) => id === 'm20')).toMatchObject({
    kind: 'video',
    video: { posterUrl: expect.any(String), durationMs: expect.any(Number) },
  })
  // It isn't mine to say what it is written in.
  await api.setChannelLanguage('c-kitchen', 'en')
  // Had the call above set the channel to 'en', m12 would have dropped out of the Kazakh feed. For
  // someone who isn't an admin it changes nothing and doesn't throw.
  expect(await feed('kk')).toEqual(['m12'])

  await api.hideFeedChannel('c-kitchen')
  expect([await feed('kk'), (await api.hiddenFeedChannels()).map(({ id }) => id)]).toEqual([
    [],
    ['c-kitchen'],
  ])
  // Hiding works on the feed alone: a preview by address still shows the posts.
  expect((await api.channelPreview('vkusno_ryadom', 'ru')).length).toBe(5)
  await api.showFeedChannel('c-kitchen')
  expect(await feed('kk')).toEqual(['m12'])
})

it('keeps one heart of mine for the feed and the chat', async () => {
  const likes = async () => (await api.browseFeed('ru', 'all')).find(({ id }) => id === 'm9')
  await api.toggleReaction('m9', '🔥', true)
  await api.feedReact('m9', true)
  await api.feedReact('m9', true)
  // Likes count reactions of every kind: 🔥 and a single heart make 2, although the heart was given
  // twice.
  expect(await likes()).toMatchObject({ likes: 2, liked: true })
  await api.toggleReaction('m9', '❤️', false)
  expect(await likes()).toMatchObject({ likes: 1, liked: false })
})

it('names the first answers to a post', async () => {
  const talk = async (id: string) => {
    const { comments, topReply, repliers } = (await api.browseFeed('ru', 'all')).find(post => post.id === id)!
    return [comments, topReply?.body, repliers?.length]
  }
  const first = await api.sendComment('m9', 'First')
  await api.sendComment('m9', 'To the first', first.id)
  // The answer to the first comment isn't counted, and with one comment there are no further
  // repliers to name.
  expect(await talk('m9')).toEqual([1, 'First', undefined])
  for (const body of ['Second', 'Third', 'Fourth']) await api.sendComment('m9', body)
  // Of four answers the first is quoted, the next two are named as repliers, and the last is only
  // counted.
  expect(await talk('m9')).toEqual([4, 'First', 2])
  await api.setPostComments('m9', true)
  expect(await talk('m9')).toEqual([null, undefined, undefined])
})

it('takes a channel for the feed once it is ready for it', async () => {
  // Only Date is faked, so real timers go on working while the test moves the clock.
  vi.useFakeTimers({ toFake: ['Date'] })
  const id = await api.createChannel('News', 'news', 'All of it')
  for (let n = 0; n < 9; n++) await api.sendMessage(id, `Post ${n}`)
  // Now the posts are old enough and the description is there: the refusal below is for the tenth
  // post alone.
  vi.setSystemTime(Date.now() + 7 * 86_400_000 + 1000)
  await expect(api.requestChannelFeed(id)).rejects.toThrow('feed_requirements')
  await api.sendMessage(id, 'Post 10')
  expect(await api.requestChannelFeed(id)).toMatchObject({
    status: 'pending',
    checklist: { posts: 10, days: 7 },
  })
  const closed = await api.createChannel('Closed', '', '', false)
  // Being closed is checked before the requirements, so the missing posts and description don't
  // decide the error.
  await expect(api.requestChannelFeed(closed)).rejects.toThrow('feed_not_public')
  await expect(api.channelFeedState('c-tech')).rejects.toThrow('not_admin')
})
