/*
 * Checks that a message heard live equals the same message read from the list, for its sender and
 * for another member alike. Bob performs each act in turn while both watch the two chats,
 * collecting inserts and patches as a page would. The collected views are then compared with a
 * fresh read of the chats. A last step merges what Bob heard into the views his own calls
 * returned, as happens on the page that sent them.
 */
import { expect, it } from 'vitest'
import { addMessages, applyChanges } from '@/lib/messenger/chat-merge'
import type { MessageView } from '@/lib/messenger/records/message'
import { listening, type RemotePerson, twoPeople } from '@/providers/messenger/remote/core/testing'
import { good, until } from '../../../../../../server/testing'

const here = twoPeople()

/**
 * `btoa` takes each character as one byte, so the escapes and the filler make 304 bytes.
 */
const picture = btoa(`\xff\xd8\xff\xe0${'x'.repeat(300)}`)
const photo = { uri: '', base64: picture, mime: 'image/jpeg', width: 4, height: 3 }
/**
 * With `latin1` a character is one byte; the default encoding would turn those above `\x7f` into
 * two.
 */
const blob = (bytes: string, type: string) => new Blob([Buffer.from(bytes, 'latin1')], { type })
/**
 * The header has 12 bytes and the filler 288, which makes the 300 that `size` states.
 */
const film = {
  uri: 'blob:film',
  mime: 'video/mp4',
  width: 640,
  height: 360,
  durationMs: 1500,
  size: 300,
  file: blob(`\0\0\0\x18ftypmp42${'f'.repeat(288)}`, 'video/mp4'),
}
const file = {
  uri: 'blob:plan',
  mime: 'text/plain',
  name: 'Plan.txt',
  size: 4,
  file: blob('plan', 'text/plain'),
}
const quiz = { question: 'Ready?', options: ['Yes', 'No'], anonymous: false, multiple: false, correct: 0 }

/**
 * What has to exist before the acts run: the chats and the topic to send to, a message to forward,
 * one to answer, and a sticker with a sound.
 */
type Place = {
  group: string
  direct: string
  topic: string
  told: MessageView
  asked: MessageView
  stickerId: string
}

/** What somebody can send. Each has come whole when it shows the same as after a reload. */
const acts: Record<string, (by: RemotePerson['api'], place: Place) => Promise<unknown>> = {
  'a text': (by, { group }) => by.sendMessage(group, 'Hello', null, null, null, 'party', null, ['a/b']),
  'an answer': (by, { group, asked }) => by.sendMessage(group, 'Yes', asked.id, null, 'Shall'),
  'a text in a topic': (by, { group, topic }) => by.sendMessage(group, 'Here', null, topic),
  'a sticker': (by, { group }) => by.sendSticker(group, 'velmi-cloud/facepalm'),
  'a sticker with a sound': (by, { group, stickerId }) => by.sendSticker(group, `u/${stickerId}`),
  'a forwarded text': (by, { group, told }) => by.forwardMessage(told, group),
  'a forwarded text with a comment': async (by, { group, told }) => {
    await by.stageForwardComment(group, 'Look')
    return by.forwardMessage(told, group)
  },
  'a forwarded text without its author': (by, { group, told }) =>
    by.forwardMessage(told, group, null, null, true),
  'a poll': (by, { group }) => by.createPoll(group, quiz),
  photos: (by, { group }) => by.sendAlbum(group, [photo, photo], 'Trip', null, null, undefined, 'fire'),
  'a photo to be seen once': (by, { direct }) => by.sendPhoto(direct, { ...photo, viewOnce: true }),
  'a film': (by, { group }) => by.sendVideo(group, film, 'Look'),
  'a recording': (by, { group }) =>
    by.sendVoice(group, { uri: 'data:audio/webm;base64,GkXfo0AgQoaB', mime: 'audio/webm', durationMs: 900 }),
  'a file': (by, { group }) => by.sendFile(group, file),
}

it('hears a message as it is read, by whoever sent it as well', async () => {
  const { server, ann, bob, chat: direct } = here
  // Eve is not in the group. Her message to Bob is the one he forwards there, so its author is no
  // member of the chat where it is heard.
  const eve = await server.join('eve_lee', 'Eve Lee')
  for (const person of [ann, eve]) await good(person.db.rpc('set_group_invites', { p_value: 'everyone' }))
  const { id: group } = await bob.api.createGroup('Trip', [ann.id])
  await bob.api.setTopics(group, true)
  const topic = await bob.api.createTopic(group, 'Food')
  await bob.api.setAutoDelete(group, 86_400)
  const secret = await eve.api.openDm(bob.id)
  const told = await eve.api.sendMessage(secret, 'A secret')
  const asked = await ann.api.sendMessage(group, 'Shall we?')
  const stickerId = crypto.randomUUID()
  // The sticker is written straight into the table, under the id that the act with the sound
  // names.
  await server.own(query =>
    query(
      "insert into app.stickers (id, maker_id, emoji, mime, sound, sound_ms) values ($1, $2, '🙂', 'image/png', 's.mp3', 900)",
      [stickerId, bob.id],
    ),
  )

  // The direct chat is watched as well because the photo to be seen once goes there; the other
  // acts use the group.
  const chats = [group, direct]
  const heard = { ann: [] as readonly MessageView[], bob: [] as readonly MessageView[] }
  // Both chats of a person feed one list, in which inserts are appended and patches applied to
  // what is there.
  const watch = (name: 'ann' | 'bob', chat: string) =>
    here[name].api.watchMessages(
      chat,
      message => {
        heard[name] = [...heard[name], message]
      },
      patch => {
        heard[name] = applyChanges(heard[name], [patch])
      },
    )
  const stops = chats.flatMap(chat => [watch('ann', chat), watch('bob', chat)])
  // Has to be waited for before the first act, or an insert could pass before anybody listens.
  await listening(ann, bob)

  // Kept in the order of sending, with the name of the act, which `named` later uses to line up
  // every other list.
  const sent: [string, MessageView][] = []
  // One after the other, so that a comment staged for one forward can't meet the forward of
  // another act.
  for (const [name, act] of Object.entries(acts))
    sent.push([name, (await act(bob.api, { group, direct, topic, told, asked, stickerId })) as MessageView])
  // Both must have heard all of the acts; the slower of the two decides.
  await until(() => Math.min(heard.ann.length, heard.bob.length) >= sent.length)

  // Pairs each act with the message of its id, so the order of hearing doesn't matter and a
  // mismatch shows the act's name. One never heard becomes undefined and fails the comparison.
  const named = (list: readonly MessageView[]): [string, MessageView][] =>
    sent.map(([name, { id }]) => [name, list.find(message => message.id === id)!])
  /** Each link is signed anew. */
  const plain = (value: object) => JSON.parse(JSON.stringify(value).replace(/\?token=[^"]+/g, ''))
  const read = async ({ api }: RemotePerson) =>
    (await Promise.all(chats.map(chat => api.listMessages(chat)))).flat()
  const [annReads, bobReads] = [named(await read(ann)), named(await read(bob))]
  // Going through JSON also drops undefined fields, so a field set to undefined equals one that
  // isn't there.
  expect(plain(named(heard.ann))).toEqual(plain(annReads))
  expect(plain(named(heard.bob))).toEqual(plain(bobReads))

  // On the page that sent them they are there already when they are heard, with its own copies of their media.
  const settled = sent.reduce(
    (shown, [, message]) =>
      addMessages(
        shown,
        heard.bob.filter(({ id }) => id === message.id),
      ),
    sent.map(([, message]) => message) as readonly MessageView[],
  )
  // Keeps only filled-in plain values. Attachments are objects and fall out, which is needed
  // because the sender's copies of the media differ from the stored ones.
  const saysSomething = ([, value]: [string, unknown]) => Boolean(value) && typeof value !== 'object'
  const wordsOf = ([name, message]: [string, MessageView]) => [
    name,
    Object.entries(message).filter(saysSomething).sort(),
  ]
  // Only Bob's side is checked here, as he sent everything.
  expect(named(settled).map(wordsOf)).toEqual(bobReads.map(wordsOf))
  for (const stop of stops) stop()
})
