const texts = { en: 'Secret chat', ru: 'Секретный чат', kk: 'Құпия чат' }
const languages: Record<string, keyof typeof texts> = { ru: 'ru', ky: 'ru', tg: 'ru', uz: 'ru', kk: 'kk' }

/** Of the three languages that secret chats speak, the one that people of this language read. */
export const secretLanguage = (language: string) => languages[language] ?? 'en'

/** Apart from the others, for the menus that offer a secret chat. */
export const menuText = (language: string) => texts[secretLanguage(language)]
