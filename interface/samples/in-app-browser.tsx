/*
 * Drives BrowserPage without a network. PlayedView takes the props of a web view, and its buttons
 * call the callbacks that come with them, as loading, failing or a pressed link would. The other
 * way round, commands come through the handle on ref, and most of them are printed in the status
 * line.
 */
import { useImperativeHandle, useState } from 'react'
import { BrowserPage } from '@/features/browser/BrowserPage'
import type { WebViewProps } from '@/lib/web-view'
import css from './frames.module.css'
import panel from './panel.module.css'

export const title = 'In-app browser: a view that plays events'

const nowhere = { canGoBack: false, canGoForward: false }
const article = { url: 'https://www.example.com/news', title: 'The news of today' }

/** Loads nothing: each button is something that a real view would tell. */
function PlayedView(props: WebViewProps) {
  const { ref, source, background, onNavigation } = props
  const [said, say] = useState('')
  // Plays a whole load in order: start, full progress, loaded. Only the last step says that one
  // can go back and forward.
  const load = (url: string, title: string) => {
    props.onLoadStart({ ...nowhere, url })
    props.onProgress(1, nowhere)
    props.onLoaded({ url, title, canGoBack: true, canGoForward: true })
  }
  // There is no dependency list, so the handle is made anew after each render and stopLoading
  // calls the current onLoadEnd. The other commands only print; runScript prints the script itself
  // and runs nothing.
  useImperativeHandle(ref, () => ({
    goBack: () => say('Back'),
    goForward: () => say('Forward'),
    reload: () => say('Reload'),
    stopLoading: () => props.onLoadEnd(),
    runScript: say,
  }))
  // In NSURLErrorDomain, -1009 means no internet connection and -999 a request that was cancelled,
  // so the page gets both a real failure and a mere stop. The two links print what onNavigation
  // answers, and nothing is opened.
  const plays = {
    'Half loaded': () => props.onProgress(0.5, nowhere),
    Loaded: () => load(article.url, article.title),
    'Without a title': () => load(article.url, article.url),
    'Not secure': () => load('http://example.com/', 'An old page'),
    'No connection': () => props.onError({ domain: 'NSURLErrorDomain', code: -1009 }),
    'Called off': () => props.onError({ domain: 'NSURLErrorDomain', code: -999 }),
    'Process gone': props.onGone,
    'A script as a link': () =>
      say(`Goes on: ${onNavigation({ url: 'javascript:alert(1)', kind: 'click' })}`),
    'A page as a link': () => say(`Goes on: ${onNavigation({ url: 'https://example.org/', kind: 'click' })}`),
  }
  return (
    <div className={panel.inside} style={{ flex: 1, width: '100%', background, color: '#5B6A82' }}>
      <div className={panel.row}>
        {Object.entries(plays).map(([name, play]) => (
          <button key={name} type="button" onClick={play}>
            {name}
          </button>
        ))}
      </div>
      <p>{source}</p>
      <p role="status">{said}</p>
    </div>
  )
}

/**
 * PlayedView is declared at module level and so stays the same component on each render; declared
 * in here, it would be mounted anew and lose its status line.
 */
export default function InAppBrowser() {
  return (
    <div className={css.frame}>
      <BrowserPage url="https://www.example.com/" View={PlayedView} />
    </div>
  )
}
