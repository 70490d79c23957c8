/** Translations that the server keeps for each language. */
export interface TranslationsApi {
  /** Message id → its text in that language, for those that have one. */
  messageTranslations: (messageIds: string[], language: string) => Promise<Record<string, string>>
  /** `done`: ids that have a translation into any language, so nothing more will come for them. */
  translationProgress: (
    messageIds: string[],
    language: string,
  ) => Promise<{ found: Record<string, string>; done: string[] }>
  /** `onMissed`: some may have come that nobody told of: ask for those that lack. */
  watchTranslations: (
    language: string,
    listener: (messageId: string, text: string) => void,
    onMissed?: () => void,
  ) => () => void
}
