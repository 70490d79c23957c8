import { createContext, type ReactNode, use, useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { recordCrash } from '@/lib/crash/crash-log'
import { isNetworkError } from '@/lib/errors/errors'
import { SlowCode, whyMissing } from '@/lib/late-code'
import { onNetworkBack } from '@/lib/net-wake'
import { whenAnswered } from '@/lib/timers'
import { useEscapeSteps } from '@/router/back'
import { router, usePathname } from '@/router/router'
import type { BoundaryProps } from '@/router/screens'
import { loadFailedViews } from '@/ui/kit/lazy-view'
import { Catcher, type Crash } from './Catcher'
import { CrashView } from './CrashView'

// The page's own address and not the router's, which may be what broke.
function AppCrash({ error }: Crash) {
  const { crash } = useStartI18n().text
  return (
    <CrashView
      error={error}
      path={location.pathname}
      title={crash.title}
      copy={crash.copy}
      actions={[
        { label: crash.retry, onPress: () => location.reload() },
        { label: crash.home, onPress: () => location.replace('/') },
      ]}
    />
  )
}

/** What only lacked a line comes by itself once that is back, or has been slow. */
function useHealing({ error, retry }: Crash) {
  useEffect(() => (isNetworkError(error) ? onNetworkBack(() => retry(false)) : undefined), [error, retry])
  useEffect(() => {
    if (error instanceof SlowCode) return whenAnswered(error.coming, () => retry(false))
  }, [error, retry])
}

export function ScreenCrash({ error, retry }: Crash) {
  const { crash } = useStartI18n().text
  const path = usePathname()
  useEffect(() => void recordCrash(error, 'screen'), [error])
  useHealing({ error, retry })
  // Without the chat beside the list, which may be what broke.
  const home = { pathname: '/(tabs)/chats', params: { chat: undefined } } as const
  const goOut = () => (router.canGoBack() ? router.back() : router.replace(home))
  const again = { label: crash.again, onPress: () => retry(true) }
  const atHome = path === '/' || path === '/chats'
  const out = router.canGoBack() ? crash.back : atHome ? null : crash.home
  return (
    <CrashView
      error={error}
      path={path}
      icon={{ name: 'alert-circle-outline', size: 44 }}
      title={crash.screenTitle}
      copy={crash.screenCopy}
      actions={out ? [{ label: out, onPress: goOut }, again] : [again]}
    />
  )
}

const broken = new Set<Crash['retry']>()

/** For whoever wants a pane anew, by pressing its row again. */
export function retryPanes() {
  for (const retry of broken) retry(true)
}

function PaneCrash({ error, retry }: Crash) {
  const { crash } = useStartI18n().text
  const close = use(CloseContext)
  useHealing({ error, retry })
  useEffect(() => {
    broken.add(retry)
    return () => void broken.delete(retry)
  }, [retry])
  const leave = () => {
    close?.()
    return true
  }
  useEscapeSteps([leave], close !== undefined)
  const again = { label: crash.again, onPress: () => retry(true) }
  return (
    <CrashView
      pane
      error={error}
      path={usePathname()}
      icon={{ name: 'chatbubble-ellipses-outline', size: 40 }}
      title={close ? crash.screenTitle : crash.paneTitle}
      copy={crash.paneCopy}
      actions={close ? [{ label: crash.back, onPress: close }, again] : [again]}
    />
  )
}

export const ErrorBoundary = ({ children }: { children: ReactNode }) => (
  <Catcher where="app" View={AppCrash}>
    {children}
  </Catcher>
)

async function loadViewsAgain(asked: boolean) {
  try {
    await loadFailedViews()
  } catch (error) {
    // A newer build has other file names, which only a reload finds. Without a line it would take the page away.
    if (asked && (await whyMissing(error)) === 'code') location.reload()
  }
}

/** Around each screen, so that the others stay usable. */
export function ScreenBoundary({ beforeRetry, children }: BoundaryProps) {
  const again = async (asked: boolean) => {
    await beforeRetry(asked)
    await loadViewsAgain(asked)
  }
  return (
    <Catcher View={ScreenCrash} beforeRetry={again}>
      {children}
    </Catcher>
  )
}

const CloseContext = createContext<(() => void) | undefined>(undefined)

type PaneProps = {
  /** Leads back to what it lies over. */
  onClose?: () => void
  children: ReactNode
}

/** Around a side pane, so that the list beside it survives. */
export const PaneBoundary = ({ onClose, children }: PaneProps) => (
  <CloseContext value={onClose}>
    <Catcher where="pane" View={PaneCrash} beforeRetry={loadViewsAgain}>
      {children}
    </Catcher>
  </CloseContext>
)
