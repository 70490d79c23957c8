import { config } from '@/lib/config'

/** Where found GIFs lie, without a slash at its end. */
export function gifBase(): string {
  const { gifHost } = config
  if (gifHost.startsWith('/')) return location.origin
  return (gifHost.includes('://') ? gifHost : `https://${gifHost}`).replace(/\/+$/, '')
}
