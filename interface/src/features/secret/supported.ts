/** Without locks two tabs would use one key twice. */
export const secretSupported = () =>
  import.meta.env.VELMO_BACKEND_URL
    ? Boolean(globalThis.indexedDB && globalThis.crypto?.subtle && globalThis.navigator?.locks)
    : false
