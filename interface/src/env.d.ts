interface ImportMetaEnv {
  readonly [name: `VELMO_${string}`]: string | undefined
}

declare module 'virtual:emoji' {
  /** By group, with blanks between them. */
  const emoji: Record<import('@/ui/emoji/groups').EmojiGroupId, string>
  export default emoji
}
