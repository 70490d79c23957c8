const env = import.meta.env

/** What is fixed when the interface is built. Every value can be set as `VELMO_…` in the environment. */
export const config = {
  /** The backend's address up to and with `/sb`; empty: the app runs its demo. */
  backendUrl: env.VELMO_BACKEND_URL ?? '',
  backendKey: env.VELMO_BACKEND_KEY ?? '',
  /** The host that serves public links, calls, stickers and the backend's proxy path. */
  webHost: env.VELMO_WEB_HOST ?? 'velmo.example',
  /** The host of the interface in the browser. */
  appHost: env.VELMO_APP_HOST ?? 'app.velmo.example',
  filesUrl: env.VELMO_FILES_URL ?? 'https://files.velmo.example',
  /** The outside messenger's host for short links. */
  telegramHost: env.VELMO_TELEGRAM_HOST ?? 't.example',
  /** Named in the copyright line. */
  rightsHolder: env.VELMO_RIGHTS_HOLDER ?? 'Velmo',
  buildStamp: env.VELMO_BUILD_STAMP ?? '',
} as const
