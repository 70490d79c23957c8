/*
 * Starts the interface and draws what stands around its screens. Loading the module does what must
 * come before the first render: style and zoom, dropped files, the first route and the list of
 * screens. RootLayout then nests the providers, and small components that draw nothing tie effects
 * to its life: they pass links from the desktop app to the router and report calls back. What the
 * first screen can do without is fetched later by timers.
 */
import { type ReactNode, useEffect } from 'react'
import { warmWizard } from '@/features/account/entry'
import { CameraHost } from '@/features/attach/entry'
import { CallBarFrame, IncomingCallSheet } from '@/features/call/entry'
import { AppLockLayer, AppLockWatcher } from '@/features/lock/entry'
import { SquareHost } from '@/features/photos/entry'
import { NoteFloating } from '@/features/playback/entry'
import { SecretBoot } from '@/features/secret/entry'
import { I18nProvider } from '@/i18n/start'
import { noteRoute } from '@/lib/crash/crash-log'
import { desktopBridge, protectDesktopWindow, setDesktopInCall } from '@/lib/desktop/desktop'
import { untilLoaded } from '@/lib/late-code'
import { lockPortrait } from '@/lib/orientation'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { applyZoom } from '@/lib/zoom'
import { AuthProvider } from '@/providers/auth/auth'
import { authState } from '@/providers/auth/state'
import { activeCallConversation, heldCalls } from '@/providers/messenger/held-calls'
import { MessengerProvider } from '@/providers/messenger/provider'
import { startScreens } from '@/router/cards'
import { keepChatsApartWhile } from '@/router/chat-key'
import { FocusContext, router, stack, usePathname } from '@/router/router'
import { ScreenStack } from '@/router/screen-stack'
import { loadRoute } from '@/router/screens'
import { topOf } from '@/router/stack'
import { applyWebStyle } from '@/theme/page-style'
import { ThemeProvider } from '@/theme/provider'
import { BlurTargetProvider } from '@/ui/backdrop/BlurSurface'
import { provideChatParts } from '@/ui/chat/lazy'
import { ErrorBoundary, ScreenBoundary } from '@/ui/crash/boundaries'
import { DialogHost } from '@/ui/kit/DialogHost'
import { Toasts } from '@/ui/kit/Toasts'
import { ComingScreen } from '@/ui/shell/ComingScreen'
import { DesktopFrame } from '@/ui/shell/DesktopFrame'
import { UpdateBanner } from '@/ui/shell/UpdateBanner'
import { AuthGuard } from './auth-guard'
import { screens } from './screens'

keepChatsApartWhile(() => false)
applyWebStyle()
applyZoom()
// A reload or crash left a protected chat without a word.
protectDesktopWindow(false)
// Until somebody takes files, and where nobody does, one that is dropped would open in the app's place.
for (const type of ['dragover', 'drop'] as const)
  addEventListener(type, event => {
    // dragover has to be cancelled as well, or no drop event would come to be cancelled. Dragged
    // text carries no files and keeps its usual way.
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault()
  })
// The start screen would only give way to the chats.
if (authState.get().profile && topOf(stack.get()).route === 'index') router.replace('/(tabs)/chats')
startScreens(screens, { Boundary: ScreenBoundary, Coming: ComingScreen })
// Hands over a function, so the chat parts aren't fetched by this line.
provideChatParts(() => import('./chat-parts'))

/** After the first screen has had the network to itself. */
const warmSounds = () => void import('@/lib/sounds').then(sounds => sounds.warmSounds())
const watch = () => void untilLoaded(() => import('./watches'))

/**
 * Fetches only ahead of need, so a failure is let go here.
 */
function warmStart() {
  void loadRoute('index')?.catch(() => {})
  warmWizard()
}

function StartupEffects() {
  // `void` keeps the promise from React, which would take a returned value for a cleanup. The
  // timers below do return theirs.
  useEffect(() => void lockPortrait(), [])
  useEffect(() => later(250, watch), [])
  useEffect(() => later(2500, warmSounds), [])
  useEffect(() => later(5000, warmStart), [])
  return null
}

/** Links that the system hands to the desktop app open without a page load, which would end a call. */
function openPath(path: string) {
  // The path starts with a slash, so the first piece is empty: `/c/news/12` gives c, news and 12,
  // and `/c/news` leaves post undefined. A path without a second part, or of another kind, does
  // nothing.
  const [, kind, id, post] = path.split('/')
  if (!id) return
  if (kind === 'u') router.push({ pathname: '/u/[id]', params: { id } })
  if (kind === 'c' && post) router.push({ pathname: '/c/[handle]/[post]', params: { handle: id, post } })
  if (kind === 'c' && !post) router.push({ pathname: '/c/[handle]', params: { handle: id } })
  if (kind === 'j') router.push({ pathname: '/j/[token]', params: { token: id } })
}

function DesktopLinkRouter() {
  // Without a desktop bridge that offers onOpenPath nothing is registered. Otherwise its result
  // becomes the cleanup.
  useEffect(() => desktopBridge().onOpenPath?.(openPath), [])
  return null
}

function InCallReporter() {
  const conversation = useStore(heldCalls, activeCallConversation)
  // Runs once at the start too, so a call reported before a reload is taken back.
  useEffect(() => setDesktopInCall(conversation !== null), [conversation])
  return null
}

function RouteNoter() {
  // Noted while rendering, not in an effect: this stands before ScreenStack, so a screen that
  // fails in the same pass finds its route already noted.
  noteRoute(usePathname())
  return null
}

/** What belongs to no screen makes room for a call as well. */
function BesideCalls({ children }: { children: ReactNode }) {
  // The closing slash matters: `/calls`, the tab, must not count as a call.
  return <FocusContext value={!usePathname().startsWith('/call/')}>{children}</FocusContext>
}

/**
 * ErrorBoundary stands inside the theme and the texts, so it can use both, but it doesn't catch a
 * failure of those two providers. AuthGuard needs AuthProvider above it.
 */
export function RootLayout() {
  return (
    <ThemeProvider>
      <I18nProvider>
        <ErrorBoundary>
          <AuthProvider>
            <MessengerProvider>
              <BlurTargetProvider>
                <AuthGuard />
                <SecretBoot />
                <StartupEffects />
                <DesktopLinkRouter />
                <InCallReporter />
                <DesktopFrame>
                  <CallBarFrame>
                    <RouteNoter />
                    <ScreenStack />
                  </CallBarFrame>
                </DesktopFrame>
                <UpdateBanner />
                <IncomingCallSheet />
                <NoteFloating />
                <BesideCalls>
                  <CameraHost />
                  <SquareHost />
                </BesideCalls>
                <AppLockWatcher />
                <Toasts />
                <AppLockLayer />
                <BesideCalls>
                  <DialogHost />
                </BesideCalls>
              </BlurTargetProvider>
            </MessengerProvider>
          </AuthProvider>
        </ErrorBoundary>
      </I18nProvider>
    </ThemeProvider>
  )
}
