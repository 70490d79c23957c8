import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { isLocked } from '@/lib/lock/lock'
import { dropFrameSteps } from '@/router/history'
import { openWebLink } from '@/router/open-link'
import { useFocused } from '@/router/router'
import { usePalette } from '@/theme/provider'
import type { MiniAppLaunch } from './launches'
import type { FrameHandle } from './MiniAppFrame'
import { createPopups } from './popups'
import { MAIN_BUTTON_HIDDEN, type MiniAppEvent, themeParams } from './protocol'
import { useClosing } from './useClosing'
import { useLaunchUrl } from './useLaunchUrl'

/** A page may ask for links as often as it likes. */
const LINK_GAP_MS = 1500

const touches = {
  select: haptics.select,
  success: haptics.success,
  error: haptics.tap,
  tap: haptics.tap,
}

/** Takes what was done in a frame out of the browser's history once another one stands there. */
function useFrameSteps(frame: string | null) {
  const focused = useFocused()
  const last = useRef<string>(null)
  const change = useEffectEvent((next: string) => {
    if (last.current && focused) dropFrameSteps()
    last.current = next
  })
  useEffect(() => {
    if (frame) change(frame)
  }, [frame])
}

/** Plays the messenger's part towards a bot's page: what the page wishes, and what it hears of. */
export function useMiniApp(launch: MiniAppLaunch) {
  const { miniApp: text, common } = useI18n().text
  const focused = useFocused()
  const frame = useRef<FrameHandle>(null)
  const theme = themeParams(usePalette())
  const url = useLaunchUrl(launch, theme)
  // A page of the interface's own origin could reach everything.
  const isOwn = new URL(launch.url).origin === location.origin
  const [loads, setLoads] = useState(0)
  const [loading, setLoading] = useState(true)
  const [failed, setFailed] = useState(isOwn)
  const [mainButton, setMainButton] = useState(MAIN_BUTTON_HIDDEN)
  const [takesBack, setTakesBack] = useState(false)
  const [asksToClose, setAsksToClose] = useState(false)
  const [headerColor, setHeaderColor] = useState<string | null>(null)
  const height = useRef(0)
  const linkAt = useRef(Number.NEGATIVE_INFINITY)

  const send = (eventType: string, eventData?: object) => frame.current?.send(eventType, eventData)
  const sendTheme = () => send('theme_changed', { theme_params: theme })
  const sendHeight = () =>
    send('viewport_changed', { height: height.current, is_state_stable: true, is_expanded: true })

  const [popups] = useState(() =>
    createPopups(id => frame.current?.send('popup_closed', id === undefined ? {} : { button_id: id })),
  )
  /** Another one is another frame. */
  const loaded = url && `${loads} ${url}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever asked goes with their document
  useEffect(() => () => popups.drop(), [popups, loaded])
  useEffect(() => {
    if (!focused) popups.dismiss()
  }, [popups, focused])

  const tellTheme = useEffectEvent(sendTheme)
  const themeText = JSON.stringify(theme)
  // biome-ignore lint/correctness/useExhaustiveDependencies: told whenever a colour has changed
  useEffect(() => tellTheme(), [themeText])

  useFrameSteps(loaded)

  // Another document: what the last one had shown of itself is gone.
  const [shownUrl, setShownUrl] = useState(url)
  function startAnew() {
    setLoading(true)
    setMainButton(MAIN_BUTTON_HIDDEN)
    setTakesBack(false)
  }
  if (url !== shownUrl) {
    setShownUrl(url)
    startAnew()
  }

  const { leave, close } = useClosing({
    takesBack,
    asks: asksToClose,
    onBack: () => send('back_button_pressed'),
  })

  /** Something else is in front: another screen, a sheet, a call or the app lock. */
  function isCovered() {
    const ours = popups.isShown() ? 1 : 0
    return !focused || isLocked() || document.querySelectorAll('dialog:modal').length > ours
  }

  function openLink(address: string) {
    const now = performance.now()
    if (isCovered() || now - linkAt.current < LINK_GAP_MS) return
    linkAt.current = now
    openWebLink(address, true)
  }

  function onEvent(event: MiniAppEvent) {
    switch (event.kind) {
      case 'ready':
        return setLoading(false)
      case 'close':
        return leave()
      case 'main_button':
        return setMainButton(event.state)
      case 'back_button':
        return setTakesBack(event.visible)
      case 'open_link':
        return openLink(event.url)
      case 'haptic':
        return isCovered() ? undefined : touches[event.style]()
      case 'popup':
        return popups.open(
          event,
          { title: launch.title, cancel: common.cancel, close: text.closePopup },
          isCovered(),
        )
      case 'closing_confirmation':
        return setAsksToClose(event.on)
      case 'header_color':
        return setHeaderColor(event.color)
      case 'request_theme':
        return sendTheme()
      case 'request_viewport':
        return height.current ? sendHeight() : undefined
    }
  }

  return {
    frame,
    url,
    loaded,
    loading,
    failed,
    mainButton,
    takesBack,
    headerColor,
    onEvent,
    onLoaded: () => setLoading(false),
    onFlood() {
      popups.drop()
      startAnew()
      setAsksToClose(false)
      setFailed(true)
    },
    onHeight(next: number) {
      if (next === height.current) return
      height.current = next
      sendHeight()
    },
    pressMain() {
      haptics.tap()
      send('main_button_pressed')
    },
    pressBack: () => send('back_button_pressed'),
    close,
    reload() {
      startAnew()
      setFailed(isOwn)
      setLoads(loads + 1)
    },
  }
}
