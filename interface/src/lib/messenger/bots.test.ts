/*
 * Checks the path from a bot's raw data to what the composer and the chat use. Reply markup is
 * parsed, looked up among a chat's messages and compared; commands, the menu button and inline
 * answers are parsed from loose objects; and typed text is read as a question to a bot. The cases
 * lean on limits and malformed input, and share no state, so they can run in any order.
 */
import { describe, expect, it } from 'vitest'
import { parseCommands, parseInlineAnswer, parseMenuApp } from './bot-answers'
import { botTailKey, botTailOf } from './bot-tail'
import type { ReplyMarkup } from './records/message'
import {
  activeReplyKeyboard,
  botPlaceholder,
  parseReplyMarkup,
  pendingForceReply,
  safeButtonUrl,
  sameMarkup,
} from './reply-markup'

describe('a keyboard that a bot sends', () => {
  // Pairs of given value and expected markup. Broken JSON, a list, options without a keyboard and
  // rows left with no usable button all give null; elsewhere unknown or mistyped fields vanish and
  // the rest stays, such as `is_persistent: 1`, which isn't a boolean.
  it.each([
    ['{"force_reply":', null],
    [[{ force_reply: true }], null],
    [{ one_time_keyboard: true, input_field_placeholder: 'Name' }, null],
    [{ inline_keyboard: [[{ text: '' }, { url: 'https://a.ru' }], 'x'] }, null],
    [
      {
        inline_keyboard: [
          [{ text: 'Go', url: 'https://a.ru', callback_data: '', web_app: { url: 1 }, pay: true }],
        ],
      },
      { inline_keyboard: [[{ text: 'Go', url: 'https://a.ru', callback_data: '' }]] },
    ],
    [
      { inline_keyboard: [[{ text: 'Copy', copy_text: { text: 'x', more: 1 }, login_url: { url: 'l' } }]] },
      { inline_keyboard: [[{ text: 'Copy', copy_text: { text: 'x' }, login_url: { url: 'l' } }]] },
    ],
    [
      {
        keyboard: [['Yes', '', { text: 'No', request_contact: true }]],
        resize_keyboard: true,
        is_persistent: 1,
      },
      { keyboard: [['Yes', { text: 'No' }]], resize_keyboard: true },
    ],
    [
      `{"force_reply":true,"input_field_placeholder":" ${'a'.repeat(80)} "}`,
      { force_reply: true, input_field_placeholder: 'a'.repeat(64) },
    ],
  ])('%j', (given, markup) => {
    // Text is read as JSON first, as the last case shows; its placeholder is trimmed and then cut
    // from 80 letters to 64.
    expect(parseReplyMarkup(given)).toEqual(markup)
  })

  it('has at most 100 rows of 8', () => {
    const rows = Array.from({ length: 120 }, () => Array.from({ length: 10 }, () => 'key'))
    const { keyboard = [] } = parseReplyMarkup({ keyboard: rows }) ?? {}
    // The set folds equal row lengths into one, so [100, 8] also proves that no row differs from
    // 8.
    expect([keyboard.length, ...new Set(keyboard.map(row => row.length))]).toEqual([100, 8])
  })

  it('stays until the bot takes it away or sends another', () => {
    const from = (replyMarkup?: ReplyMarkup, mine = false) => ({ mine, replyMarkup })
    const keyboard = from({ keyboard: [['Yes']], input_field_placeholder: 'Yes?' })
    const question = from({ force_reply: true, input_field_placeholder: 'Name' })
    // Oldest first. After the keyboard come my own message, one without markup and one with inline
    // buttons; none of them may displace it.
    const chat = [
      keyboard,
      from({ keyboard: [['Mine']] }, true),
      from(),
      from({ inline_keyboard: [[{ text: 'x' }]] }),
    ]
    // `toBe` asks for the very message of the list, not an equal copy.
    expect(activeReplyKeyboard(chat)).toBe(keyboard)
    expect(activeReplyKeyboard([...chat, from({ remove_keyboard: true })])).toBeNull()
    expect(pendingForceReply([...chat, question])).toBe(question)
    // A message of mine after the question counts as the answer, so nothing is pending.
    expect(pendingForceReply([question, from(undefined, true)])).toBeNull()
    // The pending question's placeholder goes before the keyboard's.
    expect(botPlaceholder(keyboard, question)).toBe('Name')
    expect(botPlaceholder(keyboard, null)).toBe('Yes?')
  })

  it('is the same when it says the same', () => {
    expect(sameMarkup({ keyboard: [['a']] }, { keyboard: [['a']] })).toBe(true)
    expect(sameMarkup({ keyboard: [['a']] }, { keyboard: [['b']] })).toBe(false)
    expect(sameMarkup({ force_reply: true }, undefined)).toBe(false)
    // Both ways of having no markup count as equal.
    expect(sameMarkup(null, undefined)).toBe(true)
  })

  it('opens web addresses only', () => {
    // Spaces are trimmed, but the letters keep their case.
    expect(safeButtonUrl(' HTTPS://A.ru ')).toBe('HTTPS://A.ru')
    for (const address of ['javascript:alert(1)', 'tel:1', '', null])
      expect(safeButtonUrl(address)).toBeNull()
  })
})

describe('what a bot answers', () => {
  it('lists commands that can be typed', () => {
    // "Help" fails for its capital, and 33 letters are one more than allowed; the bare 'x' added
    // below isn't an object at all.
    const names = ['/start', 'Help', '', 'a'.repeat(33), 'ok_1']
    expect(
      parseCommands([...names.map(command => ({ command })), 'x']).map(({ command }) => command),
    ).toEqual(['start', 'ok_1'])
    // Repeated names are kept, so 101 equal commands are cut to 100, not to one.
    expect(parseCommands(Array.from({ length: 101 }, () => ({ command: 'a' })))).toHaveLength(100)
    expect(parseCommands({})).toEqual([])
  })

  it('opens a mini-app over https only', () => {
    const menu = (url: string) => ({ type: 'web_app', text: ' Play ', web_app: { url } })
    expect(parseMenuApp(menu(' https://a.ru '))).toEqual({ text: 'Play', url: 'https://a.ru' })
    expect(parseMenuApp(menu('http://a.ru'))).toBeNull()
    expect(parseMenuApp({ ...menu('https://a.ru'), type: 'commands' })).toBeNull()
  })

  it('gives results with safe pictures', () => {
    const result = (more: object) => ({ id: '1', type: 'photo', ...more })
    const answer = parseInlineAnswer({
      results: [
        result({ photo_url: 'https://a.ru/p', caption: 'Sea' }),
        result({ thumb_url: 'http://a.ru/p', photo_url: 'https://a.ru/p', title: 'T' }),
        result({ type: 'article', photo_url: 'https://a.ru/p' }),
        result({ id: '' }),
      ],
      next_offset: '',
      button: { text: 'More', web_app: { url: 'https://a.ru' } },
    })
    // The second result has no picture because its http thumbnail is chosen before the https photo
    // is looked at; the third because `photo_url` counts for photos only. The one with an empty id
    // is gone.
    expect(answer?.results.map(({ thumbUrl, title, description }) => [thumbUrl, title, description])).toEqual(
      [
        ['https://a.ru/p', '', 'Sea'],
        [null, 'T', ''],
        [null, '', ''],
      ],
    )
    expect(answer).toMatchObject({ nextOffset: null, button: { text: 'More', url: 'https://a.ru' } })
    expect(
      parseInlineAnswer({ results: Array.from({ length: 60 }, () => result({})) })?.results,
    ).toHaveLength(50)
    expect(parseInlineAnswer([])).toBeNull()
  })
})

it.each([
  ['/', '/'],
  ['/Start@some_bot', '/start'],
  ['/start now', ''],
  ['@GifBot cats\nand dogs', '@gifbot cats\nand dogs'],
  ['@gifbot ', '@gifbot '],
  ['@gifbot', ''],
  ['@alice hi', ''],
  ['@bot hi', ''],
  [`@gifbot ${'a'.repeat(257)}`, ''],
])('hears in %j a question to a bot, or none', (text, key) => {
  expect(botTailKey(botTailOf(text))).toBe(key)
})
