/*
 * Plays a bot without a server. A message of mine is first checked for being meant for the bot,
 * then its answer is chosen by command and delivered after a short delay, as a stored message like
 * any other. Inline queries take a separate path: they are answered at once and touch no state.
 */
import { config } from '@/lib/config'
import type { InlineAnswer } from '@/lib/messenger/areas/bots'
import { uniqueNow } from '@/lib/messenger/clock'
import type { InlineButton, ReplyMarkup } from '@/lib/messenger/records/message'
import { cutText } from '@/lib/text/cut'
import { DEMO_BOT } from './demo-bot'
import type { StoredMessage } from './records'
import { type DemoServices, isoOf, letters } from './services'

const ANSWERS_AFTER_MS = 600

export const LIKE = '👍 Нравится'
export const LIKED = '❤️ Понравилось'

const site = `https://${config.webHost}`

const buttons: InlineButton[][] = [
  [
    { text: LIKE, callback_data: 'like' },
    { text: '🎲 Бросить кубик', callback_data: 'dice' },
  ],
  [{ text: 'Сайт Velmo', url: `${site}/` }],
  [{ text: 'Открыть приложение', web_app: { url: `${config.appsUrl}/demo/` } }],
  [{ text: 'Спросить в поле ввода', switch_inline_query_current_chat: 'кот' }],
  [{ text: 'Скопировать промокод', copy_text: { text: 'VELMO-2026' } }],
]

type Said = { body: string; replyMarkup?: ReplyMarkup; replies?: boolean }

/**
 * The keys are in lower case and without the slash, as answerTo looks them up.
 */
const commands: Record<string, Said> = {
  start: {
    body: 'Привет! Я **демо-бот**: под этим сообщением всё, что умеют кнопки. Ещё есть /keyboard, /ask и /hide.',
    replyMarkup: { inline_keyboard: buttons },
  },
  keyboard: {
    body: 'Выберите ответ',
    replyMarkup: {
      keyboard: [['Да', 'Нет'], ['Позже']],
      one_time_keyboard: true,
      resize_keyboard: true,
      input_field_placeholder: 'Да или нет?',
    },
  },
  hide: { body: 'Кнопки убраны', replyMarkup: { remove_keyboard: true } },
  ask: { body: 'Как вас зовут?', replyMarkup: { force_reply: true, input_field_placeholder: 'Ваше имя' } },
}

function answerTo(text: string): Said {
  // "/Start@demobot now" gives "start"; a text without a slash at its beginning gives nothing and
  // is echoed.
  const word = /^\/([a-z0-9_]+)(?:@demobot)?\b/i.exec(text.trim())?.[1]?.toLowerCase()
  if (!word) return { body: `Вы написали: «${cutText(text, 0, 200)}»`, replies: true }
  // A plain lookup would also find what every object inherits, such as "constructor".
  return Object.hasOwn(commands, word)
    ? commands[word]!
    : { body: `Такой команды нет: /${word}`, replies: true }
}

function hears(services: DemoServices, { conversationId, body, replyToId }: StoredMessage): boolean {
  const chat = services.conversationOf(conversationId)
  if (!chat?.memberIds.includes(DEMO_BOT) || !services.personOf(DEMO_BOT)) return false
  // A direct chat with the bot needs no mention, and a channel gets no answer at all. In a group
  // it takes a slash, the bot's name or a reply to it.
  if (chat.kind !== 'group') return chat.kind === 'dm'
  const answered = services.messages.find(replyToId ?? '')
  // The name must not follow a letter, digit or underscore, so "me@demobot" isn't a mention.
  return body.startsWith('/') || /(?<!\w)@demobot\b/i.test(body) || answered?.senderId === DEMO_BOT
}

/** The demo bot's answer to what I wrote; false when it wasn't meant. */
export function answerAsBot(services: DemoServices, message: StoredMessage): boolean {
  if (!hears(services, message)) return false
  const { conversationId, topicId } = message
  const { body, replyMarkup, replies } = answerTo(message.body)
  services.timers.later(ANSWERS_AFTER_MS, () => {
    // Taken when the answer is delivered, not when it was asked for, so it is dated after my
    // message.
    const now = uniqueNow()
    services.deliverFromBot({
      id: `local-bot-${now}-${letters(5)}`,
      conversationId,
      senderId: DEMO_BOT,
      createdAt: isoOf(now),
      body,
      read: true,
      topicId,
      replyMarkup,
      replyToId: replies ? message.id : null,
    })
  })
  // True means that an answer is on its way, not that it has arrived.
  return true
}

/** What the demo bot makes of a text that one types after its name. */
export function inlineAnswerTo(query: string): InlineAnswer {
  const text = query.trim() || 'Velmo'
  const result = (id: string, title: string, description: string) => ({
    id,
    type: 'article',
    title,
    description,
    thumbUrl: null,
  })
  // Reversed by whole code points, so a simple emoji isn't torn in two: "кот" becomes "ток".
  return {
    results: [
      result('same', text, 'Как есть'),
      result('upper', text.toUpperCase(), 'Заглавными буквами'),
      result('back', [...text].reverse().join(''), 'Задом наперёд'),
    ],
    nextOffset: null,
    button: null,
  }
}
