/**
 * Translates function names from Russian to English and reads the truth words of both languages; a
 * name missing from its table comes back unchanged from the first lookup and as undefined from the
 * second.
 */
const RUSSIAN: Record<string, string> = {
  СУММ: 'SUM',
  ПРОИЗВЕД: 'PRODUCT',
  СРЗНАЧ: 'AVERAGE',
  МЕДИАНА: 'MEDIAN',
  МИН: 'MIN',
  МАКС: 'MAX',
  СЧЁТ: 'COUNT',
  СЧЕТ: 'COUNT',
  СЧЁТЗ: 'COUNTA',
  СЧЕТЗ: 'COUNTA',
  ЕСЛИ: 'IF',
  И: 'AND',
  ИЛИ: 'OR',
  НЕ: 'NOT',
  ОКРУГЛ: 'ROUND',
  СЦЕП: 'CONCAT',
  СЦЕПИТЬ: 'CONCATENATE',
  ДЛСТР: 'LEN',
  ПРОПИСН: 'UPPER',
  СТРОЧН: 'LOWER',
  СЕГОДНЯ: 'TODAY',
  СУММЕСЛИ: 'SUMIF',
  СЧЁТЕСЛИ: 'COUNTIF',
  СЧЕТЕСЛИ: 'COUNTIF',
}

const TRUTHS: Record<string, boolean> = { TRUE: true, ИСТИНА: true, FALSE: false, ЛОЖЬ: false }

/** Both take names in capitals. */
export const englishName = (name: string): string => (Object.hasOwn(RUSSIAN, name) ? RUSSIAN[name]! : name)

/**
 * False is a real answer here, so callers have to compare with undefined.
 */
export const truthOf = (name: string): boolean | undefined =>
  Object.hasOwn(TRUTHS, name) ? TRUTHS[name] : undefined
