interface ImportMetaEnv {
  readonly [name: `VELMO_${string}`]: string | undefined
}

/** The emoji of each group, with blanks between them. */
declare module 'virtual:emoji' {
  const emoji: Record<string, string>
  export default emoji
}

/** What the app is built from. */
declare module 'virtual:licenses' {
  const licenses: import('@/features/licenses/data').LicenseData
  export default licenses
}
