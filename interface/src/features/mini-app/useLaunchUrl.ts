import { useEffect, useState } from 'react'
import { later } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import type { MiniAppLaunch } from './launches'
import { initDataString, launchUrl, type ThemeParams } from './protocol'

const PATIENCE_MS = 4000

/**
 * The address to load, once the person's launch data are there or have taken too long; those that come late change it.
 * It stays as it is when the theme changes: the page is told, and keeps what was typed into it.
 */
export function useLaunchUrl({ botId, conversationId, url: page }: MiniAppLaunch, theme: ThemeParams) {
  const messenger = useMessenger()
  // A new name or colour of the person replaces the messenger; other data would load the page again.
  const [{ api, first }] = useState({ api: messenger, first: theme })
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    let wanted = true
    const start = (data: Record<string, string> | null) =>
      setUrl(launchUrl(page, initDataString(data), 'weba', first))
    const stop = later(PATIENCE_MS, () => start(null))
    api
      .botWebAppInit(botId, conversationId)
      .catch(() => null)
      .then(data => {
        stop()
        if (wanted) start(data)
      })
    return () => {
      wanted = false
      stop()
    }
  }, [api, botId, conversationId, page, first])
  return url
}
