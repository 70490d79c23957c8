/** `same`: it is written in that language already. `error`: "not_found" or a word that begins with "mt_". */
export type TranslationResult =
  { text: string; source: string } | { same: true; source: string } | { error: string }

export interface MessageTranslateApi {
  /**
   * Of at most 20 at a time. Fails with "mt_unsupported", "mt_failed" or "mt_unavailable"; after the last there is no
   * use in asking again.
   */
  translateMessages: (
    kind: 'message' | 'comment',
    ids: string[],
    language: string,
  ) => Promise<Record<string, TranslationResult>>
}
