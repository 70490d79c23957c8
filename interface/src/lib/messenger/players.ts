import { config } from '@/lib/config'
import { openedHost, parseUrl } from '@/lib/links/links'

const VIDEO = `https://www.${config.videoHost}/embed/`
const VIDEO_HOSTS = [config.videoHost, `m.${config.videoHost}`, `music.${config.videoHost}`]
const VIDEO_ID = /^[\w-]{11}$/

const MUSIC = `https://${config.musicHosts[0]}/iframe/`
const MUSIC_PATHS: [path: RegExp, player: string][] = [
  [/^\/album\/(\d{1,20})\/track\/(\d{1,20})(?=\/|$)/, 'track/$2/$1'],
  [/^\/album\/(\d{1,20})(?=\/|$)/, 'album/$1'],
  [/^\/users\/([\w.-]{1,64})\/playlists\/(\d{1,20})(?=\/|$)/, 'playlist/$1/$2'],
]
const MUSIC_PLAYER = /^(?:track\/\d{1,20}\/\d{1,20}|album\/\d{1,20}|playlist\/[\w.-]{1,64}\/\d{1,20})$/

function musicPlayer(path: string): string | undefined {
  for (const [form, player] of MUSIC_PATHS) {
    const found = form.exec(path)?.[0]
    if (found) return MUSIC + found.replace(form, player)
  }
}

/** The address that plays a link of a known video or music service inside the app. */
export function embedFor(link: string): string | undefined {
  const url = parseUrl(link)
  if (!url || !/^https?:$/.test(url.protocol)) return
  const host = openedHost(url.href)
  if (config.musicHosts.includes(host)) return musicPlayer(url.pathname)
  const [, first, second] = url.pathname.split('/')
  let id: string | null | undefined
  if (host === config.videoShortHost) id = first
  else if (VIDEO_HOSTS.includes(host)) id = url.searchParams.get('v') ?? (first === 'shorts' ? second : null)
  return id && VIDEO_ID.test(id) ? VIDEO + id : undefined
}

/** What people call the service behind a link, where they know it by another name than its host. */
export function playerName(link: string): string | undefined {
  const host = openedHost(link)
  if (config.musicHosts.includes(host)) return 'Яндекс Музыка'
  return host === config.videoShortHost || VIDEO_HOSTS.includes(host) ? 'YouTube' : undefined
}

/** An address from outside, when it leads to one of the players and nowhere else. */
export function safeEmbed(address: string | null | undefined): string | undefined {
  const text = address?.trim() ?? ''
  const plays =
    (text.startsWith(VIDEO) && VIDEO_ID.test(text.slice(VIDEO.length))) ||
    (text.startsWith(MUSIC) && MUSIC_PLAYER.test(text.slice(MUSIC.length)))
  return plays ? text : undefined
}
