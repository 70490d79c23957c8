/*
 * Keeps the state of the in-app browser and turns the web view's events into it. A navigation is
 * first judged: it loads here, goes to another app, or leads to a screen of this app. Load events
 * then move the page, the bar and the failure along. What must be read at once and needs no
 * render, such as the time of the last handoff, lives in a ref. A retry uses that ref to choose
 * between the present view and a new one.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { copyText } from '@/lib/clipboard'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { shownHost } from '@/lib/links/links'
import {
  handoffLabel,
  handoffNeedsConsent,
  type NavigationDecision,
  navigationDecision,
} from '@/lib/links/navigation'
import { later, passedSince } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import type { WebViewHandle, WebViewProps, WebViewStep } from '@/lib/web-view'
import { goBack } from '@/router/back'
import { openInSystem } from '@/router/open-link'
import { router } from '@/router/router'

/** However many links a page fires, no more than one other app opens in this time. */
const HANDOFF_GAP_MS = 1500
const COPIED_MS = 1500
/**
 * The least length of the bar, so that a load is visible before any progress is reported.
 */
const FIRST_PROGRESS = 0.08

const isAddress = (text: string) => /^https?:\/\//i.test(text)

/** Loads that were called off, or that the filter of navigations has taken over. */
const isNoFailure = ({ domain, code }: { domain: string; code: number }) =>
  (domain === 'NSURLErrorDomain' && code === -999) ||
  (domain === 'WebKitErrorDomain' && (code === 101 || code === 102))

type Page = WebViewStep & { url: string; title: string; loading: boolean }
type Bar = { length: number; state: 'loading' | 'done' | 'failed' }
type Leaving = Extract<NavigationDecision, { action: 'system' }>

/** An outside page: where it stands, what it may open, and what one does with it. */
export function useBrowser(start: string, platform = 'web') {
  const { fill, text } = useI18n()
  const view = useRef<WebViewHandle>(null)
  const [page, setPage] = useState<Page>({
    url: start,
    title: '',
    canGoBack: false,
    canGoForward: false,
    loading: true,
  })
  const [bar, setBar] = useState<Bar>({ length: FIRST_PROGRESS, state: 'loading' })
  // Both the flag and the address of a failure: null means none, and otherwise this address takes
  // the place of the page's own in the heading and for opening outside.
  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  const [source, setSource] = useState(start)
  /** Another number is another view. */
  const [generation, setGeneration] = useState(0)
  // Never goes back to false: after the first page is half loaded the background stays white.
  const [painted, setPainted] = useState(false)
  // A count and not a flag, so a second copy while the checkmark shows runs the effect again and
  // starts its time anew.
  const [copies, setCopies] = useState(0)
  const [copied, setCopied] = useState(false)
  // Titles by address, so a page loaded before has its name back as soon as its load starts.
  const titles = useRef(new Map<string, string>())
  const past = useRef({ handoff: 0, consent: 0, asking: false, loadedOnce: false, gone: false })

  useEffect(() => {
    if (!copies) return
    setCopied(true)
    return later(COPIED_MS, () => setCopied(false))
  }, [copies])

  function handOff(url: string, fallback?: string) {
    // Attempts within the gap are dropped, not queued. The time is noted before opening, so an
    // attempt that fails uses up the turn too.
    if (passedSince(past.current.handoff) < HANDOFF_GAP_MS) return
    past.current.handoff = Date.now()
    if (!openInSystem(url, true) && fallback) openInSystem(fallback, true)
  }

  function askToLeave({ url, fallback }: Leaving) {
    const { asking, consent } = past.current
    // One question at a time, and none within the gap after the last was put, so a page can't
    // bring the dialog back at once after a refusal.
    if (asking || passedSince(consent) < HANDOFF_GAP_MS) return
    Object.assign(past.current, { asking: true, consent: Date.now() })
    const { openAppTitle, openAppCopy, openAppDo } = text.browser
    const leave = () => {
      // Clearing the handoff time lets the confirmed link through even if another app was opened
      // less than 1500 ms ago.
      Object.assign(past.current, { asking: false, handoff: 0 })
      handOff(url, fallback)
    }
    const stay = () => {
      past.current.asking = false
    }
    const copy = fill(openAppCopy, { host: shownHost(page.url), target: handoffLabel(url) })
    askConfirm(openAppTitle, copy, { label: openAppDo, onPress: leave }, text.common.cancel, stay)
  }

  const events: Omit<WebViewProps, 'ref' | 'source' | 'background' | 'settings'> = {
    onNavigation({ url, isTopFrame, kind }) {
      // A view that doesn't say which frame it is counts as the top one.
      const decision = navigationDecision(url, isTopFrame !== false)
      if (decision.action === 'system') {
        if (handoffNeedsConsent(decision, kind, platform)) askToLeave(decision)
        else handOff(decision.url, decision.fallback)
      }
      if (decision.action === 'own') {
        haptics.tap()
        // The browser closes first, so the app's own screen comes to lie on what was beneath it.
        goBack()
        router.push(decision.route)
      }
      // The answer to the view: false for whatever was handled above, which it then must not load
      // itself.
      return decision.action === 'load'
    },
    onLoadStart({ url = start, canGoBack, canGoForward }) {
      setBar({ length: FIRST_PROGRESS, state: 'loading' })
      setFailedUrl(null)
      setPage({ url, title: titles.current.get(url) ?? '', canGoBack, canGoForward, loading: true })
    },
    onProgress(fraction, { canGoBack, canGoForward }) {
      const done = fraction >= 1
      setPage(now => ({ ...now, canGoBack, canGoForward, loading: !done }))
      if (fraction >= 0.5) setPainted(true)
      // Kept between 0.08 and 1: a fraction of 0.03 gives 0.08, and 1.2 gives 1 and counts as
      // done.
      setBar({ length: Math.min(1, Math.max(FIRST_PROGRESS, fraction)), state: done ? 'done' : 'loading' })
    },
    onLoaded({ url = start, title, canGoBack, canGoForward }) {
      past.current.loadedOnce = true
      setPainted(true)
      const named = title.trim()
      // A blank title or one that looks like an address isn't stored, and a name known for this
      // address stays.
      if (named && !isAddress(named)) titles.current.set(url, named)
      setPage({ url, title: titles.current.get(url) ?? '', canGoBack, canGoForward, loading: false })
    },
    onLoadEnd: () => setPage(now => (now.loading ? { ...now, loading: false } : now)),
    onError(error) {
      if (isNoFailure(error)) return
      // The length is left where the load stopped; only the state changes.
      setBar(now => ({ ...now, state: 'failed' }))
      setFailedUrl(error.url ?? page.url)
    },
    onGone() {
      // Marks the view as unusable for scripts, so the next retry mounts a new one.
      past.current.gone = true
      setFailedUrl(page.url)
    },
    onContentEnded: () => view.current?.reload(),
    onDownload(url) {
      if (/^https:\/\//i.test(url)) handOff(url)
    },
  }

  function retry() {
    const target = failedUrl ?? page.url
    setFailedUrl(null)
    // A view that has loaded something and is still there is sent on by script and isn't
    // remounted. JSON.stringify keeps quotes in the address from ending the string.
    if (past.current.loadedOnce && !past.current.gone)
      return view.current?.runScript(`window.location.href = ${JSON.stringify(target)}`)
    past.current.gone = false
    setSource(target)
    setGeneration(generation + 1)
  }

  const address = failedUrl ?? page.url
  return {
    view,
    events,
    page,
    bar,
    failed: failedUrl !== null,
    source,
    generation,
    painted,
    copied,
    address,
    retry,
    // With a failure on show, a reload goes to the address that failed and not to the page before
    // it.
    reload: () => (failedUrl === null ? view.current?.reload() : retry()),
    async copy() {
      haptics.tap()
      // If the clipboard refuses, the address appears in a toast, where it can at least be read.
      if (await copyText(page.url)) setCopies(all => all + 1)
      else showToast({ text: page.url })
    },
    // Does nothing where the browser has no share function; the catch also swallows the rejection
    // that comes when the share sheet is dismissed.
    share: () => void navigator.share?.({ text: page.url }).catch(() => {}),
    openOutside: () => void openInSystem(address),
  }
}
