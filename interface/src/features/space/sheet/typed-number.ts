import { stripBidi } from '@/lib/text/safety'
import { asNumber, display, isCode } from './values'

// Whoever types a number writes it as their language shows it; what is stored has at most one sign, a decimal one.

type Sign = ',' | '.'

/** The sign between thousands, where it could be taken for a decimal one: "1,250" in English, "1.250" in German. */
export function thousandsSign(locale?: string): Sign | null {
  const sign = display(1_234_567, locale).replace(/\d+/, '')[0]
  return sign === ',' || sign === '.' ? sign : null
}

const plain = (text: string) =>
  stripBidi(text)
    .replace(/[٠-٩۰-۹]/g, digit => String(digit.charCodeAt(0) % 16))
    .replaceAll('−', '-')
    .replaceAll('٫', '.')

const THOUSANDS = /^[-+]?\s*[1-9]\d{0,2}([,.٬])\d{3}(?:\1\d{3})*((?!\1)[,.]\d*)?\s*%?$/

/** Of a computer: "192.168.100.101". */
const ADDRESS = /^[12]\d\d(\.[12]\d\d){3}$/

/** As it is stored. `thousands` is what a sign means that stands alone; any other text stays as it was typed. */
export function readTyped(text: string, thousands: Sign | null): string {
  const typed = plain(text)
  const [found, sign = '', decimals] = THOUSANDS.exec(typed.trim()) ?? []
  const isParted = found && !ADDRESS.test(found) && (decimals || sign === '٬' || sign === thousands)
  const number = isParted ? typed.replaceAll(sign, '') : typed
  return asNumber(number) === null || isCode(number) ? text : number
}

/** A stored text to be typed on: its decimal sign isn't taken for one between thousands. */
export function toType(stored: string, thousands: Sign | null): string {
  if (!thousands || !stored.includes(thousands) || asNumber(stored) === null || isCode(stored)) return stored
  return stored.replace(thousands, thousands === ',' ? '.' : ',')
}
