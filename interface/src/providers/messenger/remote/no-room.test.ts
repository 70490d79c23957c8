/*
 * Fills the storage of a person or of the whole server almost to its limit, then tries the ways to
 * store a file one by one. Each must fail with the text that says whose room is used up. The setup
 * makes the group, channel, bot and sticker that some ways need while there is still room.
 */
import { beforeAll, expect, it } from 'vitest'
import { errorText, setDbErrors } from '@/lib/errors/errors'
import { twoPeople } from './core/testing'

const here = twoPeople()
let group: string
let channel: string
let bot: string
let sticker: string

beforeAll(async () => {
  const { ann, bob, server } = here
  await server.limit('uploads', 1000)
  group = (await ann.api.createGroup('Room', [])).id
  // The channel is Bob's and open to suggestions, and Ann subscribes to it, so that she can
  // suggest a post with a photo.
  channel = await bob.api.createChannel('News', 'news', '', true, 'en')
  await bob.api.setChannelSuggestions(channel, true)
  await ann.api.subscribeChannel('news')
  bot = (await ann.api.createBot('Helper', 'helper_bot')).id
  sticker = (await ann.api.createSticker(picture('GIF89a', 'image/gif'), '🦊')).id
  // Several codes stand for the same cause. Mapping them to two texts lets the test compare whose
  // room it is, whichever code a way answers with.
  setDbErrors({
    ...{ VE002: 'yours', quota: 'yours', import_photo_quota: 'yours' },
    ...{ VE007: 'the server’s', storage_full: 'the server’s' },
  })
})

/**
 * Filled up to 300 characters, and latin1 writes one byte for each, so the result is 300 bytes
 * long: more than the 100 the test leaves free.
 */
const bytes = (head: string) => new Uint8Array(Buffer.from(head.padEnd(300, '\x01'), 'latin1'))
const picture = (head: string, mime: string) => ({
  bytes: bytes(head),
  mime,
  uri: 'blob:here',
  animated: false,
})
const blob = (head: string, type: string) => new Blob([bytes(head)], { type })
const base64 = btoa(`\xff\xd8\xff\xe0${'a'.repeat(300)}`)
const photo = { uri: 'blob:gone', base64, mime: 'image/jpeg' as const, width: 4, height: 3 }
const film = { uri: 'blob:film', mime: 'video/mp4', width: 64, height: 36, durationMs: 1500, size: 300 }
const FTYP = '\0\0\0\x18ftypmp42'

/**
 * Gives functions and not promises, so nothing is sent until the loop below calls it. `at` is the
 * time for the planned photo and the imported one.
 */
const ways = (at: string): Record<string, () => Promise<unknown>> => {
  const { api } = here.ann
  const { chat } = here
  const uri = `data:audio/mp4;base64,${btoa(`\0\0\0\x18ftypM4A ${'a'.repeat(300)}`)}`
  return {
    photo: () => api.sendPhoto(chat, photo, null),
    album: () => api.sendAlbum(chat, [photo, photo], ''),
    voice: () => api.sendVoice(chat, { uri, mime: 'audio/mp4', durationMs: 900 }),
    film: () => api.sendVideo(chat, { ...film, file: blob(FTYP, 'video/mp4') }, ''),
    file: () =>
      api.sendFile(chat, {
        uri: 'blob:f',
        mime: 'text/plain',
        name: 'a.txt',
        size: 300,
        file: blob('a', 'text/plain'),
      }),
    'planned photo': () =>
      api.scheduleMessage(chat, { body: '', photos: [photo], sendAt: at, replyToId: null, topicId: null }),
    'suggested photo': () => api.suggestPost(channel, '', [photo]),
    'imported photo': () =>
      api.importPhoto(
        chat,
        'whatsapp',
        { key: 'p', at, author: 'Ann', mine: true, body: '' },
        { bytes: bytes('\xff\xd8\xff\xe0'), mime: 'image/jpeg' },
      ),
    story: () => api.addStory(photo),
    sticker: () => api.createSticker(picture('GIF89a', 'image/gif'), '🦊'),
    'sticker sound': () =>
      api.setStickerSound(sticker, {
        bytes: bytes('\0\0\0\x18ftypM4A '),
        mime: 'audio/mp4',
        ms: 900,
        uri: '',
      }),
    GIF: () => api.addMyGif({ ...film, bytes: bytes(FTYP), sound: false }),
    'profile picture': () => api.addAvatar('me', photo),
    'group picture': () => api.addAvatar(group, photo),
    'bot’s picture': () => api.setBotAvatar(bot, photo),
  }
}

it.each([
  ['person_bytes', 'yours'],
  ['server_bytes', 'the server’s'],
])(
  'with %s used up to the last hundred, each way to store a file says whose room it is',
  async (limit, whose) => {
    const { ann, server } = here
    // With `$1` true the sum covers everybody's files; otherwise it counts those of the one owner.
    const sum = `select sum(size)::int as used from (
    select owner_id, size from app.stored_files union all select owner_id, arrived from app.service_files) f
    where $1 or owner_id = $2`
    const [room] = await server.own(query => query(sum, [limit === 'server_bytes', ann.id]))
    const [before] = await server.own(query =>
      query('select amount from app.limits where name = $1', [limit]),
    )
    // Leaves 100 bytes, while the smallest file here has 300. The sum is read anew for each limit,
    // as it depends on which of the two is tested.
    await server.limit(limit, room!.used + 100)
    const read: Record<string, string> = {}
    // One way at a time, and a success is noted as 'stored', so that it counts as a wrong answer
    // too.
    for (const [way, store] of Object.entries(ways(await server.inTime(3_600_000))))
      read[way] = await store().then(
        () => 'stored',
        error => errorText(error),
      )
    // Put back before the check, so a failure there doesn't leave the next case with a full
    // server.
    await server.limit(limit, before!.amount)
    // What remains are the ways with another text, so a failure names them together with what they
    // said.
    expect(Object.entries(read).filter(([, text]) => text !== whose)).toEqual([])
  },
)
