/*
 * Finds no translations and reports every requested id as done, so none stays open.
 */
import type { TranslationsApi } from '@/lib/messenger/areas/translations'

export const translations = () =>
  ({
    messageTranslations: async () => ({}),
    translationProgress: async ids => ({ found: {}, done: ids }),
    watchTranslations: () => () => {},
  }) satisfies TranslationsApi
