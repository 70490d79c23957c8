// People and chats to look at: written by the people themselves, with the server's clock turned back.
import type { Query } from './database'
import type { Disk } from './disk'
import { avatarColors } from './functions'
import { hashSecret } from './passwords'
import { type Acts, actsOf, type Id, people } from './seed-acts'
import { channels } from './seed-channels'
import { makeStaff } from './staff'

/**
 * All the seeded people share this password; the test signs in with it too.
 */
export const accessCode = 'seven quiet foxes'

/**
 * In seconds, the unit that `setClock` takes.
 */
const hour = 3600
const day = 24 * hour

/**
 * `fillLongChat` steps through this list by sevens, so its length must not be a multiple of 7.
 * With 12 texts all get used; with 14 only two would.
 */
const smallTalk = [
  'Are you up for a walk later?',
  'Just saw a heron by the canal 🐦',
  'Can you send me the address again?',
  'Ha, that’s exactly what I said!',
  'Я буду через десять минут',
  'The soup turned out well. **Really** well.',
  'https://example.com/article',
  'Let me think about it until tomorrow.',
  'No rush. I’ll be at the library until six, then home.',
  'Сегодня такой закат, выгляни в окно',
  '👍',
  'Did the parcel arrive? It should have come on Tuesday, and nobody has rung here since.',
]

/**
 * One person of whatever origin is enough to count as seeded.
 */
export async function isSeeded(query: Query): Promise<boolean> {
  return (await query('select 1 from app.people limit 1')).length > 0
}

/** `demobot` belongs to `quietfox`; the server keeps no token, so that each start issues a new one. */
export async function sampleBot(query: Query): Promise<string> {
  // Both the token and the bot are asked for as `quietfox`, so this has to come first.
  await query("select app.become(id) from app.people where velmo_id = 'quietfox'")
  const sql = "select app.new_bot_token(id) as token from app.people where velmo_id = 'demobot' and is_bot"
  const [known] = await query(sql)
  // An existing bot keeps its descriptions as they are; the texts below are set just once, after
  // it is created.
  if (known) return known.token
  const [made] = await query("select * from app.create_bot('Demo bot', 'demobot')")
  const told = {
    description: 'Shows buttons, keyboards and what bots find while you type. Press “Start”.',
    short_description: 'Try its buttons and commands',
    inline: true,
    inline_placeholder: 'A text to turn around…',
  }
  await query('select update_my_bot($1, $2)', [made!.id, JSON.stringify(told)])
  return made!.token
}

async function joinPeople({ query, ids, setClock, wear }: Acts) {
  // Hashed once and stored for everybody, rather than once per person.
  const code = await hashSecret(accessCode)
  // Sixty days back, so that people join before the oldest message of the long chat, which is some
  // 58 days old.
  await setClock(60 * day)
  for (const [n, [velmoId, name]] of Object.entries(people).entries()) {
    const [row] = await query(
      `insert into app.people (velmo_id, display_name, password, avatar_color, group_invites)
      values ($1, $2, $3, $4, 'everyone') returning id`,
      [velmoId, name, code, avatarColors[n]],
    )
    // From here on `become` works for this person; `wear` and the support row below rely on it.
    ids[velmoId as Id] = row!.id
  }

  await wear('tomwood', 150)
  await wear('aigerim', 330)
  await query('insert into app.support values ($1)', [ids.velmo_help])
  await makeStaff(query, 'velmo_help')
}

/** A group with topics, photos and a poll. */
async function planTrip({ query, ids, setClock, call, say, react, show }: Acts): Promise<string> {
  // The trip starts nine days ago and goes on a day later, so the first messages stand apart from
  // those in the topics.
  await setClock(9 * day)
  const { id: trip } = await call<{ id: string }>('quietfox', 'create_group', {
    p_title: 'Mountain weekend',
    p_member_ids: [ids.tomwood, ids.aigerim, ids.nadia_k, ids.ben_hill],
  })
  await query('update conversations set translate = true where id = $1', [trip])
  await say('quietfox', trip, 'So, who’s coming on Saturday?')
  const lift = await say('ben_hill', trip, 'Me! And I have room for two in the car.')
  await react('quietfox', lift, '❤️')
  await react('nadia_k', lift, '❤️')
  await react('aigerim', lift, '👍')
  const packing = await call('quietfox', 'create_topic', { p_conversation: trip, p_title: 'Packing list' })
  const food = await call('nadia_k', 'create_topic', { p_conversation: trip, p_title: 'Food' })
  await setClock(8 * day)
  await say('aigerim', trip, 'Палатка, два спальника, горелка', { topic_id: packing })
  const list = await say('tomwood', trip, 'Head torch. Last time was **dark**.', { topic_id: packing })
  await call('quietfox', 'pin_message', { p_message: list })
  await say('nadia_k', trip, 'I’ll make flatbread. Who brings cheese?', { topic_id: food })
  await show('ben_hill', trip, 'The lake, last year', [205, 25, 265])
  const poll = await call('nadia_k', 'create_poll', {
    p_conversation: trip,
    p_question: 'Which way up?',
    p_options: ['Past the lake', 'Over the ridge', 'Cable car, please'],
    p_anonymous: false,
    p_multiple: false,
    p_correct: null,
  })
  await call('tomwood', 'vote_poll', { p_message: poll, p_choices: [1] })
  await call('ben_hill', 'vote_poll', { p_message: poll, p_choices: [2] })
  return trip
}

/** Offered to whoever has nobody to write to yet. */
async function openCommonChat({ ids, call, say }: Acts) {
  // Sets no clock of its own: it runs at the eight days back that `planTrip` left behind.
  const { id: common } = await call<{ id: string }>('velmo_help', 'create_group', {
    p_title: 'Velmo chat',
    p_member_ids: [ids.nadia_k, ids.ben_hill],
  })
  const open = { p_conversation: common, p_public: true, p_handle: 'velmochat' }
  await call('velmo_help', 'set_conversation_privacy', open)
  await say('velmo_help', common, 'Hello! New here? Ask whatever you like.')
  await say('ben_hill', common, 'How do I keep a chat on top of the list?')
  await say('nadia_k', common, 'Right-click it and choose “Pin”.')
}

async function publish({ query, setClock, become, call, say, show, wear }: Acts) {
  for (const { owner, title, handle, description, language, hue, posts } of channels) {
    // One day before the first post. With four posts the channel is made five days ago.
    await setClock((posts.length + 1) * day)
    const given = { p_title: title, p_handle: handle, p_description: description, p_language: language }
    const channel = await call(owner, 'create_channel', given)
    await wear(owner, hue, channel)
    // Just `wonders` gets followers: everybody in `people` but its owner. Other channels get an
    // empty list.
    const followers = Object.keys(people).filter(person => handle === 'wonders' && person !== owner) as Id[]
    for (const person of followers) await call(person, 'subscribe_channel', { p_handle: handle })
    for (const [n, body] of posts.entries()) {
      // Posts come a day apart, the last one 22 hours ago. Of four, the first (n = 0) is dated 4 *
      // 24 - 2 = 94 hours back.
      await setClock((posts.length - n) * day - 2 * hour)
      // Posts 2, 6, 10 and so on carry pictures, the others are text. Post 2 shows two hues; post
      // 6 shows one, `hue + 120`.
      if (n % 4 !== 2) await say(owner, channel, body)
      else await show(owner, channel, body, n === 2 ? [hue, hue + 60] : [hue + 20 * n])
    }
    // Back to the present for the feed request; the next channel turns the clock back again.
    await setClock(0)
    await call(owner, 'request_channel_feed', { p_conversation: channel })
  }
  const [wonders] = await query(
    "update conversations set suggestions_on = true where handle = 'wonders' returning id",
  )
  await setClock(hour)
  await call('ben_hill', 'suggest_post', {
    p_conversation: wonders!.id,
    p_body: 'Goats have accents. Kids who grow up together begin to sound alike.',
  })
  // Relies on a post in `channels` that begins with these words. Without one, `post` is undefined
  // and the first comment throws.
  const [post] = await query("select id from messages where body like 'A snail can sleep%'")
  const comment = async (person: Id, body: string) => {
    await become(person)
    await query('insert into post_comments (message_id, body) values ($1, $2)', [post!.id, body])
  }
  // The last post of a channel is 22 hours old, so the post commented on must be an earlier one,
  // or its comments would be dated before it.
  await setClock(day)
  await comment('ben_hill', 'Goals.')
  await comment('aigerim', 'А я не могу и восьми часов')
}

/** Chats of two, with recordings and files, and a folder for some of them. */
async function writeToEachOther({ query, ids, setClock, call, say, speak, upload }: Acts, trip: string) {
  await setClock(2 * hour)
  const close = await call('aigerim', 'open_dm', { p_other: ids.quietfox })
  await say('aigerim', close, 'Привет! Ты завтра в городе?')
  await say('aigerim', close, 'Есть лишний билет в театр 🎭')
  const talk = await call('ben_hill', 'open_dm', { p_other: ids.quietfox })
  await speak('ben_hill', talk, 'voice-1.m4a', 5252)
  await speak('ben_hill', talk, 'voice-2.m4a', 4386)
  await speak('ben_hill', talk, 'voice-3.m4a', 5458)
  // Both uploads are finished before `send_file` is called, since their receipts are among its
  // arguments.
  await call('ben_hill', 'send_file', {
    p_conversation: talk,
    p_receipt: await upload('ben_hill', talk, 'video', 'note.mp4', 'velmo-video-note.mp4'),
    p_body: '',
    p_reply_to: null,
    p_width: 480,
    p_height: 480,
    p_duration_ms: 18_000,
    p_poster_receipt: await upload('ben_hill', talk, 'poster', 'note.jpg', 'poster.jpg'),
  })
  await call('ben_hill', 'send_file', {
    p_conversation: talk,
    p_receipt: await upload('ben_hill', talk, 'file', 'song.mp3', 'Evening train.mp3'),
    p_body: '',
    p_reply_to: null,
    p_mime: 'audio/mpeg',
  })
  const saved = await call('quietfox', 'saved_chat')
  await say('quietfox', saved, 'Passport expires in May!')
  await setClock(0)
  // The insert names no owner. The person in force is still `quietfox`, from the message to the
  // saved chat, so no act of another person may come between.
  await query(
    "insert into chat_folders (title, kinds, conversation_ids) values ('Weekend', '{}', array[$1, $2]::uuid[])",
    [trip, close],
  )
}

async function showAround({ query, ids, call, store }: Acts) {
  const views: [Id, number, string | null][] = [
    ['ben_hill', 200, 'The lake, before anybody else was up'],
    ['ben_hill', 40, null],
    ['aigerim', 320, 'Вечер в городе'],
  ]
  for (const [person, hue, caption] of views) {
    // The hue is part of the path, so two stories by one person need different hues. Storing also
    // makes this person the current one for the insert below.
    const path = await store(person, 'stories', `${ids[person]}/${hue}-view.png`, hue)
    const row = 'insert into stories (storage_path, width, height, caption) values ($1, 400, 400, $2)'
    await query(row, [path, caption])
  }

  const spots: [Id, number, number][] = [
    ['ben_hill', -0.42, -0.3],
    ['aigerim', 0.36, -0.52],
    ['tomwood', 0.61, 0.33],
  ]
  // The variables bear the names of the function's parameters, because `call` passes keys on as
  // argument names.
  for (const [person, p_x, p_y] of spots) await call(person, 'set_my_star', { p_x, p_y })
}

/** 3,000 messages over two months, past the triggers that would date them today. */
async function fillLongChat({ query, ids }: Acts, long: string) {
  // In this role ordinary triggers do not fire, and foreign keys are not checked either, so the
  // ids have to be real. It needs a privileged database role.
  await query('set local session_replication_role = replica')
  // For n = 1 the text is number 1 + 7 % 12 = 8, dated 3000 * 28 minutes ago, about 58 days; n =
  // 3000 is 28 minutes old. Three in five messages are by `quietfox`, 1800 in all. With triggers
  // off, the chat's `updated_at` is set here by hand.
  await query(
    `with written as (
      insert into messages (conversation_id, sender_id, body, created_at)
      select $1, case when n % 5 in (0, 1, 3) then $2::uuid else $3::uuid end,
        ($4::text[])[1 + (n * 7) % cardinality($4::text[])], app.now() - (3001 - n) * interval '28 minutes'
      from generate_series(1, 3000) n returning created_at
    )
    update conversations set updated_at = (select max(created_at) from written) where id = $1`,
    [long, ids.quietfox, ids.tomwood, smallTalk],
  )
  // Leaves the newest six messages, 28 to 168 minutes old, after the read mark; two of them are by
  // `tomwood`.
  await query(
    "update app.member_state set read_at = app.now() - interval '3 hours' where conversation_id = $1",
    [long],
  )
  // Triggers work again for whatever else runs in this transaction.
  await query('set local session_replication_role = origin')
}

export async function seed(query: Query, disk: Disk) {
  const acts = actsOf(query, disk)
  await joinPeople(acts)
  // Opened while the clock still stands sixty days back, so the chat is older than its messages.
  // They are filled in last, once `writeToEachOther` has put the clock back to the present.
  const long = await acts.call('quietfox', 'open_dm', { p_other: acts.ids.tomwood })
  const trip = await planTrip(acts)
  await openCommonChat(acts)
  await publish(acts)
  await writeToEachOther(acts, trip)
  await showAround(acts)
  await fillLongChat(acts, long)
}
