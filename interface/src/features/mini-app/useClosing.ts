import { useContext, useEffect, useEffectEvent, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { PlaceContext, router, useFocused, useLeaveGuard } from '@/router/router'

type Wishes = {
  /** Back belongs to the page while it has a use for it. */
  takesBack: boolean
  asks: boolean
  onBack: () => void
}

/** The ways out of a mini-app: `close` for the person, who may be asked, `leave` for the page itself. */
export function useClosing({ takesBack, asks, onBack }: Wishes) {
  const { miniApp: text, common } = useI18n().text
  const focused = useFocused()
  const key = useContext(PlaceContext)!.key
  const leaving = useRef(false)

  function leave(go = () => router.close(key)) {
    leaving.current = true
    go()
  }
  function close(go?: () => void) {
    if (!asks) return leave(go)
    const choice = { label: text.closeDo, danger: true, onPress: () => leave(go) }
    askConfirm(text.closeTitle, text.closeCopy, choice, common.cancel)
  }
  const guard = (go: () => void) => {
    if (leaving.current) go()
    else if (takesBack && focused) onBack()
    else close(go)
  }
  useLeaveGuard(takesBack || asks ? guard : null)

  const leaveAccount = useEffectEvent(() => leave())
  // The switch itself is done first.
  useEffect(() => onAccountLeft(() => queueMicrotask(() => leaveAccount())), [])

  return { leave: () => leave(), close: () => close() }
}
