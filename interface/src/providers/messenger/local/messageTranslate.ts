/*
 * Answers a request for translation with one sample text per language, the same for each message,
 * after a short pause.
 */
import type { MessageTranslateApi } from '@/lib/messenger/areas/messageTranslate'
import { pause } from '@/lib/timers'

const texts = new Map([
  ['ru', 'Это пример перевода. Когда есть связь с сервером, здесь стоит само сообщение на вашем языке.'],
  [
    'en',
    'This is a sample translation. With a real connection the message itself stands here in your language.',
  ],
  ['kk', 'Бұл аударманың үлгісі. Сервермен байланыс болғанда, мұнда хабардың өзі сіздің тіліңізде тұрады.'],
  [
    'uz',
    'Bu tarjima namunasi. Server bilan aloqa boʻlganda bu yerda xabarning oʻzi sizning tilingizda turadi.',
  ],
])

export const messageTranslate = () =>
  ({
    async translateMessages(_kind, ids, language) {
      await pause(600)
      const text = texts.get(language)
      // The pretended source must differ from the language asked for, so English alone is given
      // Russian as its source.
      const source = language === 'en' ? 'ru' : 'en'
      // A language without a sample doesn't throw: each id gets its own error.
      return Object.fromEntries(ids.map(id => [id, text ? { text, source } : { error: 'mt_unsupported' }]))
    },
  }) satisfies MessageTranslateApi
