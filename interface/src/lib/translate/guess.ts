// Which language a text is in, as far as its letters and its most frequent words tell. The server guesses alike.

const TRANSLATE_TARGETS = ['ru', 'en', 'kk', 'uz', 'ar', 'pt', 'fr', 'de', 'tr']

/** Into what messages can be translated for somebody who reads the app in this language. */
export const translateTarget = (language: string): string | null =>
  TRANSLATE_TARGETS.includes(language) ? language : null

const LINK = /https?:\/\/\S*/g
const LETTER =
  /[A-Za-z\u00c0-\u024f\u0370-\u03ff\u0400-\u04ff\u0590-\u06ff\u3040-\u30ff\u4e00-\u9fff\uac00-\ud7af]/g

const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0

/** Anything that could be translated. */
export const hasWords = (text: string) => count(text.replace(LINK, ''), LETTER) >= 2

// Several languages may share a word: it then decides nothing between them.
const WORDS = {
  en: `the and you is are was were i'm it's don't can't that this what how why when where who with for from have has
    will would can not but your my we they he she of to it be please thanks thank hello good today tomorrow on`,
  uz: `va uchun rahmat salom qalaysiz bu men sen siz biz ham emas bor kerak qanday nima qachon qayerda bilan lekin
    yaxshi bugun ertaga keyin endi juda assalomu`,
  de: `und nicht danke heute der die das ist ich du wir sie ein eine mit für auf auch aber wie wenn morgen hallo bitte
    ja nein gut kann habe`,
  fr: `le est merci bonjour ça les des une et je tu il nous vous pas pour que qui dans avec oui salut demain très mais
    c'est suis`,
  es: 'el gracias hola qué los las una que por con para está es muy mañana pero cómo yo sí hoy de buenos y la',
  tr: `ve bir için merhaba teşekkür bu sen ben de değil ne var yok çok evet hayır nasıl bugün yarın tamam ama siz
    biz`,
}
const LATIN = Object.entries(WORDS).map(([language, words]) => ({
  language,
  words: new Set(words.split(/\s+/)),
}))

const HINTS: Record<string, RegExp> = { tr: /[ğışİ]/i, de: /[ßäöü]/i, fr: /[èêàçœë]/i, es: /[ñ¿¡]/i }

/** Uzbek has two letters with an apostrophe; English ends words in the same way. */
const ENGLISH_ENDS = /([og])['’](?:s|ll|d|ve|re|clock)\b/gi
const UZBEK_LETTER = /[og][\u02bb\u2018'`\u2019]/i

function guessLatin(text: string): string | null {
  if (UZBEK_LETTER.test(text.replace(ENGLISH_ENDS, '$1'))) return 'uz'
  const words =
    text
      .toLowerCase()
      .replaceAll('’', "'")
      .match(/[a-z\u00c0-\u024f']+/g) ?? []
  const [first, second] = LATIN.map(({ language, words: known }) => ({
    language,
    points: words.filter(word => known.has(word)).length + (HINTS[language]?.test(text) ? 2 : 0),
  })).sort((a, b) => b.points - a.points)
  return first!.points > second!.points ? first!.language : null
}

function guessCyrillic(text: string): string | null {
  const has = (letters: string) => new RegExp(`[${letters}]`, 'i').test(text)
  const kazakh = has('әұһ')
  const kazakhKyrgyz = has('ңөү')
  const kazakhUzbek = has('ғқ')
  const uzbek = has('ўҳ')
  if (has('ӣӯҷ')) return 'tg'
  if (has('ўїєґђјљњћџѓќѕ') && !kazakh) return uzbek ? 'uz' : null
  if (kazakh || (has('і') && (kazakhUzbek || kazakhKyrgyz)) || (kazakhKyrgyz && kazakhUzbek)) return 'kk'
  if (kazakhKyrgyz) return 'ky'
  if (uzbek) return 'uz'
  if (kazakhUzbek) return 'kk'
  return has('іїєґђјљњћџѓќѕ') ? null : 'ru'
}

/** Null: nothing speaks for one language. */
export function guessLanguage(text: string): string | null {
  const cyrillic = count(text, /[\u0400-\u04ff]/g)
  const latin = count(text, /[A-Za-z\u00c0-\u024f]/g)
  if (cyrillic > latin) return guessCyrillic(text)
  if (latin) return guessLatin(text)
  if (/[\u0600-\u06ff]/.test(text)) return 'ar'
  return /[\u4e00-\u9fff]/.test(text) ? 'zh' : null
}

/** From Kyrgyz and Tajik nothing can be translated. */
export function worthTranslating(text: string, target: string): boolean {
  const language = guessLanguage(text)
  return hasWords(text) && language !== target && language !== 'ky' && language !== 'tg'
}
