import { type ReactNode, useEffect } from 'react'
import { useStartI18n } from '@/i18n/start'
import { recordCrash } from '@/lib/crash/crash-log'
import { isNetworkError } from '@/lib/errors/errors'
import { onNetworkBack } from '@/lib/net-wake'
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

export function ScreenCrash({ error, retry }: Crash) {
  const { crash } = useStartI18n().text
  const path = usePathname()
  useEffect(() => void recordCrash(error, 'screen'), [error])
  useEffect(() => (isNetworkError(error) ? onNetworkBack(() => retry(false)) : undefined), [error, retry])
  const goOut = () => (router.canGoBack() ? router.back() : router.replace('/(tabs)/chats'))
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

function PaneCrash({ error, retry }: Crash) {
  const { crash } = useStartI18n().text
  return (
    <CrashView
      pane
      error={error}
      path={usePathname()}
      icon={{ name: 'chatbubble-ellipses-outline', size: 40 }}
      title={crash.paneTitle}
      copy={crash.paneCopy}
      actions={[{ label: crash.again, onPress: () => retry(true) }]}
    />
  )
}

export const ErrorBoundary = ({ children }: { children: ReactNode }) => (
  <Catcher where="app" View={AppCrash}>
    {children}
  </Catcher>
)

/** Around each screen, so that the others stay usable. */
export function ScreenBoundary({ beforeRetry, children }: BoundaryProps) {
  const again = async (asked: boolean) => {
    await beforeRetry(asked)
    // A newer build has other file names, which only a reload finds.
    if (!(await loadFailedViews()) && asked && navigator.onLine) location.reload()
  }
  return (
    <Catcher View={ScreenCrash} beforeRetry={again}>
      {children}
    </Catcher>
  )
}

/** Around a side pane, so that the list beside it survives. */
export const PaneBoundary = ({ children }: { children: ReactNode }) => (
  <Catcher where="pane" View={PaneCrash}>
    {children}
  </Catcher>
)
