/*
 * Holds the picker's words in English, Russian and Kazakh. One whole set travels to the page in
 * the payload, so the page itself needs no notion of languages. The `Record` type makes the
 * compiler refuse a language or a text that is missing.
 */
import type { Language } from '../texts'
import type { PickerPayload } from './payload'

/**
 * `screen` names a screen that has no name of its own. Its `%d` may stand anywhere but only once,
 * as only the first is replaced: `%d-экран` becomes `2-экран`.
 */
export const PICKER_TEXT: Record<Language, PickerPayload['text']> = {
  en: {
    title: 'What do you want to share?',
    screens: 'Entire screen',
    windows: 'Window',
    screen: 'Screen %d',
    audio: 'Share computer sound',
    audioHint: 'Others will hear everything playing on this computer, not only in the chosen window.',
    share: 'Share',
    cancel: 'Cancel',
    empty: 'Nothing to share: the system returned no screens or windows.',
    noPreview: 'No preview',
  },
  ru: {
    title: 'Что показать собеседникам?',
    screens: 'Экран целиком',
    windows: 'Окно',
    screen: 'Экран %d',
    audio: 'Со звуком компьютера',
    audioHint: 'Собеседники услышат всё, что играет на компьютере, — не только в выбранном окне.',
    share: 'Показать',
    cancel: 'Отмена',
    empty: 'Нечего показать: система не отдала ни одного экрана или окна.',
    noPreview: 'Без миниатюры',
  },
  kk: {
    title: 'Әңгімелесушілерге не көрсетеміз?',
    screens: 'Бүкіл экран',
    windows: 'Терезе',
    screen: '%d-экран',
    audio: 'Компьютер дыбысымен',
    audioHint: 'Әңгімелесушілер таңдалған терезеде ғана емес, компьютерде ойнап тұрғанның бәрін естиді.',
    share: 'Көрсету',
    cancel: 'Болдырмау',
    empty: 'Көрсететін ештеңе жоқ: жүйе бірде-бір экран не терезе бермеді.',
    noPreview: 'Нобайсыз',
  },
}
