/*
 * Installs the `WebApp` object in a page and links it with the messenger in both directions.
 * Launch parameters from the address, or those kept for the tab, give its first state. Calls by
 * the page go out through `send`; messages that come in pass through `receiveEvent` to the table
 * `heard`, which updates the object first and then fires the page's handlers. Buttons, popups and
 * storage are made elsewhere and share the same events or sender. The installation runs on import,
 * once per window.
 */
import { luminance } from '../src/lib/luminance'
import { createBackButton, createMainButton, createSettingsButton, hapticFeedback } from './buttons'
import { createEvents, type Handler, isFramed, isNative, send } from './host'
import { createPopups } from './popups'
import { type Fields, isAtLeast, isRecord, parseQuery, readInitData, readJson, readRecord } from './reading'
import { cloudStorage, launchParams } from './storage'

// What the pages of bots include: it gives them the object `WebApp`, by which they speak with the messenger.

type Receive = (name: string, data?: unknown) => void
type Bridge = { WebApp?: unknown; WebView?: { receiveEvent?: Receive } }
type Page = {
  __velmoWebApp?: boolean
  Telegram?: Bridge
  Velmo?: Bridge
  TelegramWebviewProxy?: unknown
}

function install(page: Page) {
  const params = launchParams(parseQuery(location.hash))
  const theme = readRecord(params.tgWebAppThemeParams)
  const initData = params.tgWebAppData ?? ''
  // A function, because `WebApp` is declared further down; handlers get it as their `this`.
  const events = createEvents(() => WebApp)
  const popups = createPopups()
  const schemeOf = ({ bg_color }: Fields) => (luminance(bg_color) < 0.5 ? 'dark' : 'light')
  let asksToClose = false

  // The property and both methods end here, so the stored flag and what the messenger was told
  // don't drift apart.
  function askToClose(on: boolean) {
    asksToClose = on
    send('web_app_setup_closing_behavior', { need_confirmation: on })
  }
  const openLink = (url: unknown) => send('web_app_open_link', { url: String(url) })
  const nothing = () => {}

  const WebApp = {
    initData,
    initDataUnsafe: readInitData(initData),
    version: params.tgWebAppVersion || '7.10',
    platform: params.tgWebAppPlatform || 'unknown',
    colorScheme: schemeOf(theme),
    themeParams: theme,
    isExpanded: true,
    viewportHeight: window.innerHeight,
    viewportStableHeight: window.innerHeight,
    headerColor: theme.bg_color,
    backgroundColor: theme.bg_color,
    isActive: true,
    isFullscreen: false,
    get isClosingConfirmationEnabled() {
      return asksToClose
    },
    set isClosingConfirmationEnabled(on) {
      askToClose(Boolean(on))
    },
    MainButton: createMainButton(events, theme),
    BackButton: createBackButton(events),
    SettingsButton: createSettingsButton(events),
    HapticFeedback: hapticFeedback,
    CloudStorage: cloudStorage,

    ready: () => send('web_app_ready'),
    // Only asks. `isExpanded` changes when the messenger reports a viewport.
    expand: () => send('web_app_expand'),
    close: () => send('web_app_close'),
    requestFullscreen: () => send('web_app_request_fullscreen'),
    exitFullscreen: () => send('web_app_exit_fullscreen'),
    openLink,
    openTelegramLink: openLink,
    sendData: () =>
      console.warn('[Velmo] sendData работает только из кнопки клавиатуры — пока не поддержано'),
    switchInlineQuery: (query: unknown) =>
      send('web_app_switch_inline_query', { query: query ? String(query) : '', chat_types: [] }),
    showPopup: popups.popup,
    showAlert: popups.alert,
    showConfirm: popups.confirm,
    enableClosingConfirmation: () => askToClose(true),
    disableClosingConfirmation: () => askToClose(false),
    // A value such as '#101010' goes out as a color, anything else, such as 'bg_color', as the key
    // of a theme color.
    setHeaderColor(color: unknown) {
      WebApp.headerColor = color
      send('web_app_set_header_color', String(color).startsWith('#') ? { color } : { color_key: color })
    },
    setBackgroundColor(color: unknown) {
      WebApp.backgroundColor = color
      send('web_app_set_background_color', { color })
    },
    setBottomBarColor: nothing,
    enableVerticalSwipes: nothing,
    disableVerticalSwipes: nothing,
    isVersionAtLeast: (version: string) => isAtLeast(WebApp.version, version),
    onEvent: (name: string, handler: Handler) => events.on(name, handler),
    offEvent: (name: string, handler: Handler) => events.off(name, handler),
  }

  // Writes the theme and the heights as CSS variables: bg_color becomes --tg-theme-bg-color. Runs
  // again after each change of either.
  function setStyles() {
    const style = document.documentElement?.style
    for (const [name, color] of Object.entries(WebApp.themeParams))
      style?.setProperty(`--tg-theme-${name.replace(/_/g, '-')}`, String(color))
    style?.setProperty('--tg-viewport-height', `${WebApp.viewportHeight}px`)
    style?.setProperty('--tg-viewport-stable-height', `${WebApp.viewportStableHeight}px`)
  }

  const heard: Record<string, (data: Fields) => void> = {
    theme_changed({ theme_params }) {
      // A message without a proper theme changes nothing and fires nothing.
      if (!isRecord(theme_params)) return
      WebApp.themeParams = theme_params
      WebApp.colorScheme = schemeOf(theme_params)
      setStyles()
      events.fire('themeChanged')
    },
    // While the height is still moving, only `viewportHeight` follows: from 600, an unstable 400
    // leaves the stable height at 600. A missing or zero height keeps both, and a flag that isn't
    // given counts as true.
    viewport_changed({ height, is_state_stable, is_expanded }) {
      const isStateStable = is_state_stable !== false
      if (height) {
        WebApp.viewportHeight = Number(height)
        if (isStateStable) WebApp.viewportStableHeight = Number(height)
      }
      WebApp.isExpanded = is_expanded !== false
      setStyles()
      events.fire('viewportChanged', { isStateStable })
    },
    main_button_pressed: () => events.fire('mainButtonClicked'),
    back_button_pressed: () => events.fire('backButtonClicked'),
    settings_button_pressed: () => events.fire('settingsButtonClicked'),
    // A missing id becomes null. The popup's own callback runs before the handlers of
    // `popupClosed`.
    popup_closed({ button_id = null }) {
      popups.close(button_id)
      events.fire('popupClosed', { button_id })
    },
    visibility_changed({ is_visible }) {
      WebApp.isActive = is_visible !== false
      events.fire(WebApp.isActive ? 'activated' : 'deactivated')
    },
  }
  const receiveEvent: Receive = (name, data) => {
    // Names come from outside, so only the table's own keys count; 'toString' would otherwise find
    // an inherited function. Data that isn't a record becomes an empty one, so the functions above
    // can take it apart.
    if (Object.hasOwn(heard, name)) heard[name]!(isRecord(data) ? data : {})
  }

  // What already stands under `Telegram` is kept, while `Velmo.WebApp` is always this new object.
  page.Telegram ??= {}
  page.Telegram.WebApp ??= WebApp
  page.Telegram.WebView ??= {
    initParams: params,
    isIframe: isFramed,
    // `sent` is called straight after the message goes out and says nothing about an answer.
    postEvent(name: string, sent?: (() => void) | null, data?: unknown) {
      send(name, data)
      sent?.()
    },
    receiveEvent,
    onEvent: nothing,
    offEvent: nothing,
  } as Bridge['WebView']
  page.Velmo ??= {}
  page.Velmo.WebApp = WebApp
  // The data arrive here as JSON text and are parsed first, because `send` turns the whole message
  // into JSON again.
  if (isNative)
    page.TelegramWebviewProxy ??= { postEvent: (name: string, data: string) => send(name, readJson(data)) }

  if (isFramed)
    window.addEventListener('message', ({ source, data }) => {
      // Other frames and the page itself can post messages too; only those of the parent are
      // heard.
      if (source !== window.parent) return
      const message = typeof data === 'string' ? readJson(data) : data
      if (isRecord(message) && typeof message.eventType === 'string')
        // A bridge that the page has put there itself takes over.
        page.Telegram?.WebView?.receiveEvent?.(message.eventType, message.eventData)
    })
  // The script may run before the document has a root element to carry the styles.
  if (document.documentElement) setStyles()
  else document.addEventListener('DOMContentLoaded', setStyles)
  // Asked last, when the listener for the answers is in place.
  send('web_app_request_theme')
  send('web_app_request_viewport')
}

const page = window as Page
// A second copy of the script leaves the first object alone, with the handlers and button state
// that the page has given it.
if (!page.__velmoWebApp) {
  page.__velmoWebApp = true
  install(page)
}
