/*
 * Builds the world that a new demo starts with, and answers for last-seen times and first avatars
 * by id. `seed` gathers the people, conversations, messages and calls into one state, which
 * openDemo uses when no valid one is stored. What carries a time is built inside functions, so it
 * counts from the moment of the call; once saved, those times stay as they were. The parts refer
 * to each other by plain string ids, which nothing here checks.
 */
import type { Attachment } from '@/lib/messenger/records/message'
import { demoPictures, demoVideo } from './pictures'
import type { DemoCall, DemoConversation, DemoMessage, DemoPerson, DemoState } from './records'
import { ME } from './records'
import { teamTalk } from './texts'

/** A negative number gives a time ahead. */
export const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

/**
 * These ids go into the saved state as members, senders and owners, and the invite seeds repeat
 * 'p-madina' and 'p-arman' literally. After a renaming, a stored demo would still hold the old id,
 * for which lastSeenOf and demoAvatarSeed have only their defaults.
 */
const AIGERIM = 'p-aigerim'
const DANIYAR = 'p-daniyar'
const TIMUR = 'p-timur'
const MADINA = 'p-madina'
const ARMAN = 'p-arman'
const APA = 'p-apa'

/** Who has written under a post. */
export const commentPeople = [AIGERIM, DANIYAR] as const

/**
 * Shared by all seeds, so `seed` copies each person; otherwise a change to somebody in one state
 * would show in the next. The signed-in person has no entry here, because their name comes from
 * the profile.
 */
const people: readonly DemoPerson[] = [
  {
    id: AIGERIM,
    velmoId: 'aigerim',
    displayName: 'Айгерим Омарова',
    avatarColor: '#C8536F',
    bio: 'Архитектор: дворы, лестницы и много чая',
  },
  {
    id: DANIYAR,
    velmoId: 'daniyar_k',
    displayName: 'Данияр Касенов',
    avatarColor: '#2E9C6B',
    bio: 'Алматы. Встречаю рассвет на Кок-Тобе',
  },
  { id: TIMUR, velmoId: 'timur', displayName: 'Тимур Ли', avatarColor: '#3E82C4' },
  { id: MADINA, velmoId: 'madina', displayName: 'Мадина Оспанова', avatarColor: '#B45FBF', nameColor: 3 },
  { id: ARMAN, velmoId: 'arman', displayName: 'Арман Бекетов', avatarColor: '#E09A2E', nameColor: 7 },
  { id: APA, velmoId: 'apa', displayName: 'Апа', avatarColor: '#D9694F' },
]

/**
 * Minutes before now: 0 is the very moment of the call, 180 is three hours ago. Since lastSeenOf
 * counts anew with each call, the distance stays the same however long the demo is open. Whoever
 * isn't listed gets 240, four hours.
 */
const lastSeen = new Map([
  [AIGERIM, 0],
  [DANIYAR, 0],
  [TIMUR, 180],
  [MADINA, 40],
  [ARMAN, 900],
  [APA, 12],
])

/** Counted from now, so that nobody in the demo grows old. */
export const lastSeenOf = (personId: string) => minutesAgo(lastSeen.get(personId) ?? 240)

/**
 * Both numbers are minutes ago, so the larger one is the earlier time. times(4, 600) puts the last
 * reading almost ten hours before the last change, while times(1500, 10) puts it after.
 */
const times = (updated: number, read: number) => ({
  updatedAt: minutesAgo(updated),
  readAt: minutesAgo(read),
})

const conversations = (): DemoConversation[] => [
  { id: 'c-aigerim', kind: 'dm', title: null, memberIds: [ME, AIGERIM], ...times(4, 600) },
  {
    id: 'c-family',
    kind: 'group',
    title: 'Семья',
    memberIds: [ME, APA, MADINA],
    roles: { [APA]: 'owner', [ME]: 'admin' },
    ...times(38, 900),
  },
  {
    id: 'c-product',
    kind: 'group',
    title: 'Product Crew',
    description: 'Команда, которая каждую неделю делает продукт немного удобнее.',
    memberIds: [ME, TIMUR, ARMAN],
    roles: { [ME]: 'owner', [TIMUR]: 'admin' },
    ...times(1500, 10),
  },
  { id: 'c-daniyar', kind: 'dm', title: null, memberIds: [ME, DANIYAR], ...times(1620, 10) },
  {
    id: 'c-velmo',
    kind: 'channel',
    title: 'Velmo · заметки',
    description: 'Закрытый канал для тех, кто пробует Velmo первым.',
    isPublic: false,
    memberIds: [ME, AIGERIM, DANIYAR, TIMUR, MADINA, ARMAN],
    roles: { [ME]: 'owner', [AIGERIM]: 'admin' },
    ...times(300, 10),
  },
  {
    id: 'c-almaty',
    kind: 'channel',
    title: 'Алматы сегодня',
    description: 'Город за минуту: дороги, погода и куда сходить.',
    isPublic: true,
    handle: 'almaty_today',
    memberIds: [TIMUR, ME, DANIYAR],
    roles: { [TIMUR]: 'owner' },
    ...times(90, 120),
  },
  {
    id: 'c-kitchen',
    kind: 'channel',
    title: 'Вкусно рядом',
    description: 'Места, куда хочется вернуться голодными.',
    isPublic: true,
    handle: 'vkusno_ryadom',
    memberIds: [MADINA, ARMAN],
    roles: { [MADINA]: 'owner' },
    ...times(35, 35),
  },
  {
    id: 'c-tech',
    kind: 'channel',
    title: 'Коротко о технике',
    description: 'Новости техники в двух предложениях.',
    isPublic: true,
    handle: 'korotko_tech',
    memberIds: [ARMAN, TIMUR, DANIYAR],
    roles: { [ARMAN]: 'owner' },
    ...times(12, 12),
  },
]

/** Two more that one can join but isn't in. */
export const outsideConversations = (): DemoConversation[] => [
  {
    id: 'c-cosplay',
    kind: 'channel',
    title: 'Мастерская костюма',
    description: 'Закрытый канал мастерской: выкройки, краска и примерки перед фестивалем.',
    isPublic: false,
    memberIds: [MADINA, AIGERIM, DANIYAR],
    roles: { [MADINA]: 'owner' },
    ...times(200, 200),
  },
  {
    id: 'c-hike',
    kind: 'group',
    title: 'Выходные в горах',
    description: 'Собираем компанию на субботу: темп спокойный, термос обязателен.',
    isPublic: false,
    memberIds: [ARMAN, TIMUR, APA, DANIYAR],
    roles: { [ARMAN]: 'owner' },
    ...times(700, 700),
  },
]

/**
 * Leaves out the five fields that messagesIn sets from its own arguments, because `more` is spread
 * last and would replace them.
 */
type More = Omit<Partial<DemoMessage>, 'id' | 'conversationId' | 'senderId' | 'createdAt' | 'body'>

/** One of a chat's messages; mine are read, those of others as `more` says. */
const messagesIn =
  (conversationId: string) =>
  (id: string, senderId: string, minutes: number, body: string, more: More = {}): DemoMessage => ({
    id,
    conversationId,
    senderId,
    createdAt: minutesAgo(minutes),
    body,
    read: false,
    ...more,
  })

/**
 * The size is stated by the caller and not read from the picture, so another picture needs its
 * numbers changed too.
 */
const photo = (url: string, width: number, height: number): Attachment => ({
  kind: 'image',
  url,
  mime: 'image/jpeg',
  width,
  height,
})

/**
 * Without a poster the spread adds nothing, and the key is absent rather than undefined; 'm21' is
 * such a video, while 'm20' has the tea picture.
 */
const video = (posterUrl?: string): Attachment => ({
  kind: 'video',
  url: demoVideo.url,
  mime: 'video/mp4',
  width: 480,
  height: 480,
  durationMs: demoVideo.durationMs,
  ...(posterUrl && { posterUrl }),
})

/**
 * One object can serve many messages because messagesIn copies its field and doesn't keep the
 * object.
 */
const read = { read: true }

/** The order counts, not the time: a chat shows its last one here, and history pages follow it. */
function messages(): DemoMessage[] {
  // Each of these helpers fixes a conversation id, which has to match one in `conversations`:
  // conversationOf would find no chat for a message under another id.
  const aigerim = messagesIn('c-aigerim')
  const family = messagesIn('c-family')
  const product = messagesIn('c-product')
  const velmo = messagesIn('c-velmo')
  const almaty = messagesIn('c-almaty')
  const kitchen = messagesIn('c-kitchen')
  const tech = messagesIn('c-tech')
  const { medeu, bazaar, tea, desk, arbat } = demoPictures
  // The ninety `mp-` messages below go round these three by i % 3, so mp-0 is Timur's, mp-1 mine
  // and mp-2 Arman's. Their times fall by three minutes, from 1773 ago for i = 0 to 1506 for i =
  // 89, which fits them between 'mp-first' at 1776 and 'mp-reply' at 1502. The texts start over
  // when teamTalk runs out.
  const speakers = [TIMUR, ME, ARMAN]

  // The message book fills each chat's list in this order, so moving a line within its chat
  // changes which one stands last. 'c-tech' ends with 'm14' from 200 minutes ago, although 'm13'
  // is 12 minutes old. Some ids are used elsewhere: 'mp-reply' answers 'mp-first', and
  // createServices gives 'm8' its two comments.
  return [
    aigerim(
      'm1',
      AIGERIM,
      26,
      'Сәлем! Дорисовала двор. Старую яблоню оставила, вокруг неё будет скамейка',
      read,
    ),
    aigerim('m2', ME, 21, 'Ура яблоне! Покажешь вечером?', read),
    aigerim('m3', AIGERIM, 4, 'Заходи к семи. Чай мой, баурсаки твои 😉'),
    family('m4', APA, 52, 'Балалар, в субботу жду всех к двум. Бешбармак остывать не любит.'),
    family('m4j', MADINA, 45, '👋', { system: true }),
    family('m5', MADINA, 38, 'Апа, я приду к часу и буду мешать на кухне', { effect: 'heart' }),
    product(
      'mp-first',
      ARMAN,
      1776,
      'Что берём в план на квартал? Я за скорость: пусть всё открывается сразу.',
      read,
    ),
    ...Array.from({ length: 90 }, (_, i) =>
      product(`mp-${i}`, speakers[i % 3]!, 1500 + 3 * (91 - i), teamTalk[i % teamTalk.length]!, read),
    ),
    product('mp-reply', ME, 1502, 'Поддерживаю. И поиск: старые сообщения ищут каждый день.', {
      read: true,
      replyToId: 'mp-first',
    }),
    product('m6', TIMUR, 1500, 'Свёл всё на одну страницу. Правки до пятницы.', read),
    product('m6f', TIMUR, 1499, '', {
      read: true,
      attachment: {
        kind: 'file',
        url: desk,
        mime: 'image/jpeg',
        name: 'План на квартал.jpg',
        size: 482_133,
      },
    }),
    messagesIn('c-daniyar')(
      'm7',
      DANIYAR,
      1620,
      'Завтра в шесть на Кок-Тобе? До рассвета обещаю молчать.',
      read,
    ),
    velmo('m8', ME, 300, 'Новая сборка уже у вас. Поживите с ней день и напишите, что мешало.', read),
    velmo('m10', AIGERIM, 240, 'Пока мешает только то, что я в ней засиделась до двух ночи.', read),
    almaty(
      'm9',
      TIMUR,
      90,
      'На Абая до вечера кладут асфальт. Объезд по Сатпаева, автобусы идут как обычно.',
    ),
    kitchen(
      'm11',
      MADINA,
      35,
      'Нашла самсу, ради которой можно проехать весь город. Адрес будет, если останется хоть одна.',
    ),
    kitchen('m12', MADINA, 180, 'Қымыз или шұбат? В пятницу иду пробовать оба, болейте за меня.'),
    tech('m13', ARMAN, 12, 'Новый телефон весит 140 граммов. Чехол к нему весит 160. Прогресс.'),
    kitchen('m20', MADINA, 25, 'Чай наливают понемногу: так гостя просят остаться подольше.', {
      attachment: video(tea),
    }),
    tech('m21', ARMAN, 70, '', { attachment: video() }),
    almaty('m15', TIMUR, 50, 'Медеу открыл лёд. Утром свободно, коньки в прокате есть.', {
      attachment: photo(medeu, 1200, 900),
    }),
    kitchen('m16', MADINA, 70, 'Утро на Зелёном базаре: сначала яблоки, потом чай. Наоборот тоже можно.', {
      attachments: [photo(bazaar, 1000, 1000), photo(tea, 1000, 1000)],
    }),
    tech('m17', ARMAN, 1500, '', { attachment: photo(desk, 1200, 1500) }),
    almaty('m18', TIMUR, 1560, 'На Арбате до воскресенья играют уличные музыканты. Начало в шесть.', {
      attachment: photo(arbat, 1200, 800),
    }),
    kitchen('m19', MADINA, 20, 'velmi-cloud/like', { sticker: true }),
    tech(
      'm14',
      ARMAN,
      200,
      'Учёные выяснили, почему помогает «выключить и включить». Подробностей не будет: статья не открылась.',
    ),
  ]
}

/**
 * Stands newest first: 120, 400 and 1800 minutes ago. A missed call has a duration of 0; the
 * others are in seconds, so 372 is 6:12 and 1284 is 21:24.
 */
const calls = (): DemoCall[] => [
  {
    id: 'call1',
    conversationId: 'c-aigerim',
    video: true,
    incoming: false,
    missed: false,
    createdAt: minutesAgo(120),
    durationSeconds: 372,
  },
  {
    id: 'call2',
    conversationId: 'c-daniyar',
    video: false,
    incoming: true,
    missed: true,
    createdAt: minutesAgo(400),
    durationSeconds: 0,
  },
  {
    id: 'call3',
    conversationId: 'c-product',
    video: false,
    incoming: true,
    missed: false,
    createdAt: minutesAgo(1800),
    durationSeconds: 1284,
  },
]

/** The small world that a demo account starts with; its times count from now. */
export const seed = (): DemoState => ({
  people: people.map(person => ({ ...person })),
  blocked: [],
  conversations: conversations(),
  messages: messages(),
  calls: calls(),
})

/**
 * In the seeds below a video comes with its duration, and `url` is then the still picture beside
 * it.
 */
type SeedAvatar = { url: string; videoUrl?: string; durationMs?: number }

/** The pictures that a person or a conversation starts with, the main one first. */
export function demoAvatarSeed(id: string): SeedAvatar[] {
  const { medeu, bazaar, tea, desk, arbat } = demoPictures
  // People and conversations share this one switch, which works because their ids differ by the
  // prefixes 'p-' and 'c-'. Each call builds a new array, so a caller that changes its list leaves
  // later answers alone.
  switch (id) {
    case AIGERIM:
      return [
        { url: tea, videoUrl: demoVideo.url, durationMs: demoVideo.durationMs },
        { url: medeu },
        { url: bazaar },
      ]
    case DANIYAR:
      return [{ url: arbat }, { url: desk }]
    case 'c-product':
      return [{ url: desk }, { url: medeu }]
    // Anybody else starts without pictures, which is an empty list and not undefined, so it can be
    // gone through without a check.
    default:
      return []
  }
}
