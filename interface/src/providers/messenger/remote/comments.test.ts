import { expect, it } from 'vitest'
import { MOST_COMMENTS } from '@/lib/messenger/areas/comments'
import { newUuid } from '@/lib/messenger/ids'
import { good, until } from '../../../../../server/testing'
import { listening, twoPeople } from './core/testing'

const here = twoPeople()

async function publish(body = 'News of the day') {
  const { server, ann, bob } = here
  const channel = await server.makeChannel('News', ann, [bob])
  const post = await ann.api.sendMessage(channel, body)
  return { channel, post: post.id }
}
const bodiesOf = async (post: string) => (await here.bob.api.listComments(post)).map(({ body }) => body)

it('shows each what the other says, with reactions and quotes', async () => {
  const { ann, bob } = here
  const { post } = await publish()
  let heard = 0
  const stop = ann.api.watchComments(post, () => heard++)
  await listening(ann)
  const before = heard
  const first = await bob.api.sendComment(post, ' Good *news* ', null, 'of the day')
  await until(() => heard > before)
  stop()
  const answer = await ann.api.sendComment(post, '👍', first.id, 'news', 'tumbel-live/like')
  for (const { api } of [ann, bob]) await api.toggleCommentReaction(first.id, '🔥', true)
  await ann.api.toggleCommentReaction(first.id, '🔥', true)
  await ann.api.toggleCommentReaction(first.id, '👀', true)
  expect(await bob.api.listComments(post)).toMatchObject([
    {
      id: first.id,
      mine: true,
      body: 'Good *news*',
      replyQuote: 'of the day',
      reactions: [
        { emoji: '🔥', count: 2, mine: true },
        { emoji: '👀', count: 1, mine: false },
      ],
    },
    { id: answer.id, authorName: 'Ann Lee', replyTo: first.id, sticker: 'tumbel-live/like', reactions: [] },
  ])
})

it('reads the newest, oldest first', async () => {
  const { server, bob } = here
  const { post } = await publish()
  await server.own(query => query("update app.limits set amount = 10000 where name = 'comments'"))
  const earlier = Array.from({ length: MOST_COMMENTS }, (_, n) => ({ message_id: post, body: String(n) }))
  await good(bob.db.from('post_comments').insert(earlier).select('id'))
  await bob.api.sendComment(post, 'the last')
  const bodies = await bodiesOf(post)
  expect([bodies.length, bodies.at(-1)]).toEqual([MOST_COMMENTS, 'the last'])
})

it('has a comment once, however often its answer is lost', async () => {
  const { server, bob } = here
  const { post } = await publish()
  const id = newUuid()
  const send = () => bob.api.sendComment(post, 'Once', null, null, null, id)
  server.fail({ on: 'POST /sb/rest/v1/post_comments', times: 4, loseAnswer: true })
  await send().catch(() => {})
  server.heal()
  expect(await send()).toMatchObject({ id, body: 'Once', mine: true })
  expect(await bodiesOf(post)).toEqual(['Once'])
})

it('says what was refused, and quotes all the same afterwards', async () => {
  const { ann, bob } = here
  const { post } = await publish()
  const comment = await ann.api.sendComment(post, 'Mine')
  await expect(bob.api.deleteComment(comment.id)).rejects.toThrow('not_admin')
  await expect(bob.api.editComment(comment.id, 'Yours')).rejects.toThrow('no_subject')
  await ann.api.setPostComments(post, true)
  await expect(bob.api.sendComment(post, 'Too late', null, 'News')).rejects.toMatchObject({ code: '42501' })
  await ann.api.setPostComments(post, false)
  expect(await bob.api.sendComment(post, 'In time', null, 'News')).toMatchObject({ replyQuote: 'News' })
  await ann.api.deleteComment(comment.id)
  await ann.api.deleteComment(comment.id)
  expect(await bodiesOf(post)).toEqual(['In time'])
})
