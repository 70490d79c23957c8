import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { getAppCacheDir } from 'electron-updater/out/AppAdapter'
import { config } from '@/lib/config'

export const SITE = `https://${config.webHost}/`
export const UPDATE_FEED = `${SITE}desktop/`

/** The update client's own configuration, written when the application is packed. */
function clientConfig(): string {
  try {
    return readFileSync(join(process.resourcesPath, 'app-update.yml'), 'utf8')
  } catch {
    return ''
  }
}

/** The value of a line of a simple YAML file. */
export const yamlLine = (text: string, name: string) =>
  new RegExp(`^${name}:[ \\t]*['"]?([^'"\\s]+)`, 'm').exec(text)?.[1]

/** What the client has downloaded and not yet installed, with the hash by which it knows it again. */
export const pendingUpdateInfo = (appName: string) =>
  join(
    getAppCacheDir(),
    yamlLine(clientConfig(), 'updaterCacheDirName') ?? appName,
    'pending/update-info.json',
  )

export const isSameOrigin = (address: URL) => address.origin === new URL(UPDATE_FEED).origin

/** A test feed may lie in another folder of the same host; no other host is ever asked for a signature. */
export function updateFeedBase(text = clientConfig()): string {
  const address = yamlLine(text, 'url')
  if (!address || !URL.canParse(address) || !isSameOrigin(new URL(address))) return UPDATE_FEED
  return address.endsWith('/') ? address : `${address}/`
}

/** Without a publisher's name the client asks for no signature check and runs whatever it downloaded. */
export function namesPublisher(text = clientConfig()): boolean {
  const name = yamlLine(text, 'publisherName') ?? /^publisherName:\s+-[ \t]*(\S+)/m.exec(text)?.[1]
  return name !== undefined && !/^(null|~|#.*)$/i.test(name)
}
