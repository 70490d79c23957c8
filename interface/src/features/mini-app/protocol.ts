/*
 * Builds the address a mini-app's page is launched with and turns what that page sends into typed
 * events. parseMiniAppEvent takes a message as text or as an object, looks its event type up in
 * readers, and lets the reader found there build a new record from the fields it knows. Extra
 * fields therefore never travel further, and a message that fits nothing becomes null. The readers
 * keep no state, so each message is judged without regard to earlier ones.
 */
import { config } from '@/lib/config'
import { asText, isPlain, listOf, type Plain } from '@/lib/messenger/untrusted'
import { cutText } from '@/lib/text/cut'
import type { Palette } from '@/theme/tokens'

// What the messenger and a bot's page say to each other. Whatever a page sends is read here, and only plain records of
// known names and lengths go on.

const VERSION = '7.10'
/**
 * Compared with a string's length in UTF-16 units, before any parsing is done.
 */
const LONGEST_MESSAGE = 16_384

export type MainButtonState = {
  visible: boolean
  active: boolean
  /** Shows a spinner in place of the text. */
  progress: boolean
  text: string
  color: string | null
  textColor: string | null
}

/**
 * Starts hidden yet active, which is also what the main button's reader gives for a message
 * without fields.
 */
export const MAIN_BUTTON_HIDDEN: MainButtonState = {
  visible: false,
  active: true,
  progress: false,
  text: '',
  color: null,
  textColor: null,
}

const BUTTON_TYPES = ['default', 'ok', 'close', 'cancel', 'destructive'] as const

export type PopupButton = { id: string; type: (typeof BUTTON_TYPES)[number]; text: string }
export type PopupWish = { kind: 'popup'; title: string; message: string; buttons: PopupButton[] }

export type MiniAppEvent =
  | { kind: 'ready' | 'close' | 'request_theme' | 'request_viewport' }
  | { kind: 'main_button'; state: MainButtonState }
  | { kind: 'back_button'; visible: boolean }
  | { kind: 'open_link'; url: string }
  | { kind: 'haptic'; style: 'select' | 'success' | 'error' | 'tap' }
  | PopupWish
  | { kind: 'closing_confirmation'; on: boolean }
  | { kind: 'header_color'; color: string | null }
  | { kind: 'switch_inline'; query: string }

export const themeParams = (palette: Palette) => ({
  bg_color: palette.bg,
  secondary_bg_color: palette.surfaceAlt,
  section_bg_color: palette.surface,
  header_bg_color: palette.surface,
  bottom_bar_bg_color: palette.surface,
  text_color: palette.text,
  hint_color: palette.textMuted,
  subtitle_text_color: palette.textMuted,
  section_header_text_color: palette.textMuted,
  link_color: palette.brand,
  accent_text_color: palette.brand,
  button_color: palette.brand,
  button_text_color: palette.onBrand,
  destructive_text_color: palette.danger,
  section_separator_color: palette.line,
})

/**
 * Derived from the function above, so a key added there reaches the type without a second edit.
 */
export type ThemeParams = ReturnType<typeof themeParams>

export const initDataString = (data: Record<string, string> | null) =>
  data ? new URLSearchParams(data).toString() : ''

/** The address of a page with all that it is launched with. It belongs to one person: never log or store it. */
export function launchUrl(page: string, initData: string, platform: string, theme: ThemeParams): string {
  // initData is itself a query string. URLSearchParams encodes it once more as a single value, so
  // its own "&" and "=" cannot split the outer fragment.
  const fragment = new URLSearchParams({
    tgWebAppData: initData,
    tgWebAppVersion: VERSION,
    tgWebAppPlatform: platform,
    tgWebAppThemeParams: JSON.stringify(theme),
  })
  // A fragment already in the page's address is dropped: "page#x" becomes "page#tgWebAppData=…".
  // Browsers leave the fragment out of the HTTP request, so the launch data reach the page's
  // script but not the request for the page.
  return `${page.split('#')[0]}#${fragment}`
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Broken JSON ends up the same as the JSON text "null", so callers need no error path of their
    // own.
    return null
  }
}

const cut = (value: unknown, length: number) => cutText(asText(value), 0, length)
/**
 * Takes exactly six hex digits after "#", in either case. Short forms such as "#fff" and colour
 * names give null, which stands for no colour of the page's own.
 */
const colorOf = (value: unknown) => (/^#[\da-f]{6}$/i.test(asText(value)) ? asText(value) : null)

function hapticOf({ type, notification_type }: Plain) {
  if (type === 'selection_change') return 'select'
  // An unknown or missing type also ends here, as a tap.
  if (type !== 'notification') return 'tap'
  // A warning shares the error style; an unknown notification type counts as success.
  return notification_type === 'error' || notification_type === 'warning' ? 'error' : 'success'
}

function openLink(data: Plain): MiniAppEvent | null {
  const { url, path_full: path } = data
  // path_full is looked at when url gives no text. It is appended to the host as it stands, so
  // "/name" becomes the host followed by "/name".
  const address = asText(url) || (typeof path === 'string' ? `https://${config.webHost}${path}` : '')
  // Other schemes, "javascript:" among them, give null and no event at all.
  return /^https?:\/\//i.test(address) ? { kind: 'open_link', url: address } : null
}

function popup({ title, message, buttons }: Plain): MiniAppEvent | null {
  // The message is the one part a popup cannot do without; a title may be empty.
  if (!asText(message)) return null
  // Filtering comes before slicing, so entries that are not records do not use up the three
  // places. The index used as a fallback id counts what is left: a first button without an id gets
  // "0". An unknown type becomes "default".
  const given = listOf(buttons)
    .filter(isPlain)
    .slice(0, 3)
    .map(
      ({ id, type, text }, at): PopupButton => ({
        id: cut(id, 64) || String(at),
        type: BUTTON_TYPES.find(each => each === type) ?? 'default',
        text: cut(text, 64),
      }),
    )
  // Without a usable button the popup gets one of type "close" with an empty id, so there is
  // something to press.
  return {
    kind: 'popup',
    title: cut(title, 64),
    message: cut(message, 256),
    buttons: given.length ? given : [{ id: '', type: 'close', text: '' }],
  }
}

/**
 * Readers must cope with an empty record, since that is what they get when the data are absent or
 * malformed. Flags are compared strictly: visible needs a real true, while active is lost only to
 * a real false, so the string "true" shows nothing.
 */
const readers: Record<string, (data: Plain) => MiniAppEvent | null> = {
  web_app_ready: () => ({ kind: 'ready' }),
  web_app_close: () => ({ kind: 'close' }),
  web_app_setup_main_button: data => ({
    kind: 'main_button',
    state: {
      visible: data.is_visible === true,
      active: data.is_active !== false,
      progress: data.is_progress_visible === true,
      text: cut(data.text, 64).trim(),
      color: colorOf(data.color),
      textColor: colorOf(data.text_color),
    },
  }),
  web_app_setup_back_button: data => ({ kind: 'back_button', visible: data.is_visible === true }),
  web_app_open_link: openLink,
  web_app_open_tg_link: openLink,
  web_app_trigger_haptic_feedback: data => ({ kind: 'haptic', style: hapticOf(data) }),
  web_app_open_popup: popup,
  web_app_setup_closing_behavior: data => ({
    kind: 'closing_confirmation',
    on: data.need_confirmation === true,
  }),
  web_app_set_header_color: data => ({ kind: 'header_color', color: colorOf(data.color) }),
  web_app_request_theme: () => ({ kind: 'request_theme' }),
  web_app_request_viewport: () => ({ kind: 'request_viewport' }),
  web_app_switch_inline_query: data => ({ kind: 'switch_inline', query: cut(data.query, 256) }),
}

/** Null: nothing that the messenger would listen to. */
export function parseMiniAppEvent(message: unknown): MiniAppEvent | null {
  // Checked first, so that an overlong text is never handed to JSON.parse.
  if (typeof message === 'string' && message.length > LONGEST_MESSAGE) return null
  const value = typeof message === 'string' ? parsed(message) : message
  if (!isPlain(value) || typeof value.eventType !== 'string') return null
  const { eventType, eventData } = value
  // The data may be JSON text inside the message or an object already; both forms lead to the same
  // reader.
  const data = typeof eventData === 'string' ? parsed(eventData) : eventData
  // Object.hasOwn keeps inherited names such as "constructor" or "toString" from being taken for
  // readers. A known event with missing data still runs, with an empty record.
  return Object.hasOwn(readers, eventType) ? readers[eventType]!(isPlain(data) ? data : {}) : null
}
