/*
 * Reduces the keyboard data of a bot to the known fields of a ReplyMarkup, and derives from parsed
 * messages what the chat shows for them. parseReplyMarkup takes JSON text or a value and runs both
 * kinds of keyboard through parseRows, which differs only in the parser for a single entry.
 * Results are built anew, so unknown fields fall away. The later functions work on messages that
 * carry such markup and pick the keyboard, the forced reply and the placeholder.
 */
import { cutText } from '@/lib/text/cut'
import type { InlineButton, KeyboardKey, MessageView, ReplyMarkup } from './records/message'
import { asText, isPlain, listOf } from './untrusted'

const MAX_ROWS = 100
const MAX_BUTTONS = 8
const MAX_PLACEHOLDER = 64

const BUTTON_TEXTS = [
  'callback_data',
  'url',
  'switch_inline_query',
  'switch_inline_query_current_chat',
] as const
const KEYBOARD_FLAGS = ['one_time_keyboard', 'resize_keyboard', 'is_persistent'] as const

/**
 * Null means absent or not a string; an empty string is kept as a value.
 */
const textIn = (value: unknown, name: string) => {
  const text = isPlain(value) ? value[name] : null
  return typeof text === 'string' ? text : null
}

function parseButton(value: unknown): InlineButton | null {
  if (!isPlain(value) || !asText(value.text)) return null
  const button: InlineButton = { text: asText(value.text) }
  for (const name of BUTTON_TEXTS) {
    const text = textIn(value, name)
    if (text !== null) button[name] = text
  }
  const copied = textIn(value.copy_text, 'text')
  const app = textIn(value.web_app, 'url')
  const login = textIn(value.login_url, 'url')
  if (copied !== null) button.copy_text = { text: copied }
  if (app !== null) button.web_app = { url: app }
  if (login !== null) button.login_url = { url: login }
  return button
}

function parseKey(value: unknown): KeyboardKey | null {
  if (isPlain(value)) return asText(value.text) ? { text: asText(value.text) } : null
  return asText(value) || null
}

/**
 * Limits apply before parsing, so rejected entries use up places: of ten buttons whose first two
 * are invalid, eight are looked at and six remain. Rows left empty are dropped, and null stands
 * for no rows.
 */
function parseRows<Button>(value: unknown, parse: (entry: unknown) => Button | null): Button[][] | null {
  const rows = listOf(value)
    .slice(0, MAX_ROWS)
    .map(row =>
      listOf(row)
        .slice(0, MAX_BUTTONS)
        .map(parse)
        .filter(button => button !== null),
    )
    .filter(row => row.length)
  return rows.length ? rows : null
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** What a bot sent, reduced to what can be shown safely; null when nothing of it remains. */
export function parseReplyMarkup(given: unknown): ReplyMarkup | null {
  const value = typeof given === 'string' ? readJson(given) : given
  if (!isPlain(value)) return null
  const markup: ReplyMarkup = {}
  const buttons = parseRows(value.inline_keyboard, parseButton)
  const keyboard = parseRows(value.keyboard, parseKey)
  if (buttons) markup.inline_keyboard = buttons
  if (keyboard) markup.keyboard = keyboard
  // Flags describe the keyboard, so they are dropped without one; the value must be exactly true,
  // not 1 or "true".
  for (const flag of KEYBOARD_FLAGS) if (keyboard && value[flag] === true) markup[flag] = true
  if (value.remove_keyboard === true) markup.remove_keyboard = true
  if (value.force_reply === true) markup.force_reply = true
  const placeholder = cutText(asText(value.input_field_placeholder).trim(), 0, MAX_PLACEHOLDER)
  // A placeholder needs a keyboard or a forced reply to belong to. Alone it is dropped, and the
  // whole markup becomes null.
  if (placeholder && (keyboard || markup.force_reply)) markup.input_field_placeholder = placeholder
  return Object.keys(markup).length ? markup : null
}

export const keyText = (key: KeyboardKey) => (typeof key === 'string' ? key : key.text)

type Asking = Pick<MessageView, 'mine' | 'replyMarkup'>

/**
 * The message whose keyboard stands under the chat now; undefined where none of these tells. Messages come oldest first.
 */
export function activeReplyKeyboard<Message extends Asking>(
  messages: readonly Message[],
): Message | null | undefined {
  // Messages with just inline buttons or a forced reply are passed over, so an earlier keyboard
  // stays in place.
  const last = messages.findLast(
    ({ mine, replyMarkup }) => !mine && (replyMarkup?.remove_keyboard || replyMarkup?.keyboard?.length),
  )
  // Null tells that a bot took the keyboard away, also when the same message brings a new one.
  return last?.replyMarkup?.remove_keyboard ? null : last
}

/** The newest message, when a bot wants it answered. */
export function pendingForceReply<Message extends Asking>(messages: readonly Message[]): Message | null {
  const last = messages.at(-1)
  return last && !last.mine && last.replyMarkup?.force_reply ? last : null
}

type Hinting = Pick<MessageView, 'replyMarkup'> | null

export const botPlaceholder = (keyboard: Hinting, forceReply: Hinting) =>
  forceReply?.replyMarkup?.input_field_placeholder ?? keyboard?.replyMarkup?.input_field_placeholder

type Markup = ReplyMarkup | null | undefined

/**
 * Absent and null markup count as equal. The comparison depends on field order, which
 * parseReplyMarkup keeps fixed.
 */
export const sameMarkup = (a: Markup, b: Markup) =>
  a === b || JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

/** Null: the button opens nothing. */
export function safeButtonUrl(address: string | null | undefined): string | null {
  const url = address?.trim() ?? ''
  // Relative addresses and other schemes, such as "tel:", give null.
  return /^https?:\/\//i.test(url) ? url : null
}
