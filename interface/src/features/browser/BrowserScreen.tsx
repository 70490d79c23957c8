/*
 * Looks up the address kept under the route's parameter and shows it in the browser page, or goes
 * back when the address or the web view is missing.
 */
import { useEffect, useState } from 'react'
import { browserUrl, forgetBrowserUrl, loadWebView } from '@/lib/in-app-browser'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { lazyScreen } from '@/ui/kit/lazy-view'

const BrowserPage = lazyScreen(async () => (await import('./BrowserPage')).BrowserPage)

/** Its parameter `k` names what `showInBrowser` keeps. */
export function BrowserScreen() {
  const k = textOf(useParams().k)
  // Held in state from the first render, because the kept address is forgotten in the cleanup
  // below.
  const [start] = useState(() => ({ url: browserUrl(k), View: loadWebView() }))
  const { url, View } = start
  const shows = url !== undefined && View !== undefined
  useEffect(() => {
    if (!shows) goBack()
  }, [shows])
  useEffect(() => () => forgetBrowserUrl(k), [k])
  return shows && <BrowserPage url={url} View={View} />
}
