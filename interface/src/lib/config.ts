const webHost = import.meta.env.VELMO_WEB_HOST ?? 'velmo.example'
const appHost = import.meta.env.VELMO_APP_HOST ?? 'app.velmo.example'

/** Before the backend's path; empty where that is on the page's own host. */
const ownServer = (import.meta.env.VELMO_BACKEND_URL ?? '').replace(/\/sb\/?$/, '')

/** An address that begins with "/" is on the page's own host, so one build fits every server that serves it. */
const whole = (address: string) =>
  address.startsWith('/') ? new URL(address, location.origin).href.replace(/\/$/, '') : address

/**
 * What is fixed when the interface is built. Every value can be set as `VELMO_…` in the environment. Each is
 * read by its whole name: a build with `import.meta.env` by itself in it holds all of them, keys for signing too.
 */
export const config = {
  /** The backend's address up to and with `/sb`; empty: the app runs its demo. */
  backendUrl: whole(import.meta.env.VELMO_BACKEND_URL ?? ''),
  backendKey: import.meta.env.VELMO_BACKEND_KEY ?? '',
  /** Passes on the secret chats of a build without a backend; empty: such a build has none. */
  secretRelay: (import.meta.env.VELMO_SECRET_RELAY ?? '').replace(/\/+$/, ''),
  /** With a user ID before it, the address that the accounts service knows a person by. */
  accountsDomain: import.meta.env.VELMO_ACCOUNTS_DOMAIN ?? 'accounts.velmo.example',
  /** The host that serves public links, calls, stickers and the backend's proxy path. */
  webHost,
  /** The pages that the demo's bot opens. */
  appsUrl: (import.meta.env.VELMO_APPS_URL ?? `https://${webHost}/apps`).replace(/\/+$/, ''),
  /** The domain under which the makers of the media server host it. */
  mediaCloud: import.meta.env.VELMO_MEDIA_CLOUD ?? '',
  /** The host of the interface in the browser. */
  appHost,
  /** The pages on which passkeys can be made and used. */
  passkeyOrigins: (import.meta.env.VELMO_PASSKEY_ORIGINS ?? `https://${appHost} https://${webHost}`)
    .split(' ')
    .map(whole),
  filesUrl: whole(import.meta.env.VELMO_FILES_URL ?? 'https://files.velmo.example'),
  /** The outside messenger's host for short links. */
  telegramHost: import.meta.env.VELMO_TELEGRAM_HOST ?? 't.example',
  /** The outside players whose links can be played in the app. */
  videoHost: import.meta.env.VELMO_VIDEO_HOST ?? 'video.example',
  /** Plays the same films without storing anything about the person. */
  videoEmbedHost: import.meta.env.VELMO_VIDEO_EMBED_HOST ?? 'www.video-embed.example',
  videoShortHost: import.meta.env.VELMO_VIDEO_SHORT_HOST ?? 'vi.example',
  /** The first one serves the player. */
  musicHosts: (
    import.meta.env.VELMO_MUSIC_HOSTS ?? 'music.example music.example.org music.example.net'
  ).split(' '),
  /** What finds GIFs and makes stickers and short clips: by default on the backend's host. */
  toolsUrl: (import.meta.env.VELMO_TOOLS_URL ?? `${ownServer}/sticker-tools`).replace(/\/+$/, ''),
  /** Where found GIFs come from: an outside service's host or address. Empty: the server of the tools has its own. */
  gifHost: import.meta.env.VELMO_GIF_HOST ?? '',
  /** Hosts whose links belong to another app of the device: stores, maps, messengers. */
  systemHosts: (
    import.meta.env.VELMO_SYSTEM_HOSTS ??
    'apps.apple.com itunes.apple.com testflight.apple.com maps.apple.com play.google.com rustore.ru ' +
      'appgallery.huawei.com t.me telegram.me wa.me api.whatsapp.com chat.whatsapp.com'
  ).split(' '),
  /** Where the pictures of the small maps come from: by default the server draws them. */
  tilesUrl: import.meta.env.VELMO_TILES_URL ?? `${ownServer}/tiles`,
  /** Where a place can be opened, in the order of `mapLinks`. */
  mapHosts: (
    import.meta.env.VELMO_MAP_HOSTS ?? 'yandex.ru 2gis.ru www.google.com maps.apple.com www.openstreetmap.org'
  ).split(' '),
  /** An outside script that counts new accounts, and its number for us; without its address nothing is counted. */
  counterUrl: import.meta.env.VELMO_COUNTER_URL ?? '',
  counterId: import.meta.env.VELMO_COUNTER_ID ?? '',
  /** The app's reverse-domain name, which is a link scheme as well. */
  appScheme: import.meta.env.VELMO_APP_SCHEME ?? 'example.velmo',
  /** Named in the copyright line. */
  rightsHolder: import.meta.env.VELMO_RIGHTS_HOLDER ?? 'Velmo',
  buildStamp: import.meta.env.VELMO_BUILD_STAMP ?? '',
} as const
