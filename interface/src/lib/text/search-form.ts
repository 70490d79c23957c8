/** A text as searches compare it: in any letter case, and "ё" written as either letter. As long as in small letters. */
export const searchForm = (text: string) => text.toLowerCase().replaceAll('ё', 'е')

/** Whether the text has the searched words, given in their search form. */
export const hasWords = (text: string, words: string) => searchForm(text).includes(words)
