import { config } from '@/lib/config'

/** Where found GIFs lie, without a slash at its end. */
export function gifBase(): string {
  const { gifHost, toolsUrl } = config
  if (!gifHost) return new URL(toolsUrl, location.origin).origin
  return (gifHost.includes('://') ? gifHost : `https://${gifHost}`).replace(/\/+$/, '')
}

/** They are the app's own, and no outside service is to be named. */
export const hasOwnGifs = () => config.gifHost === ''
