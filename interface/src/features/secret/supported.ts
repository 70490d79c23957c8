/** Known when the interface is built, so that a build without secret chats leaves them out. */
export const secretBuilt = Boolean(import.meta.env.VELMO_BACKEND_URL || import.meta.env.VELMO_SECRET_RELAY)

/** Without locks two tabs would use one key twice. */
export const secretSupported = () =>
  secretBuilt && Boolean(globalThis.indexedDB && globalThis.crypto?.subtle && globalThis.navigator?.locks)
