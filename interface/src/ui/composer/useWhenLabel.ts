/*
 * Gives a function that turns a moment into a label, naming today and tomorrow by word and other
 * days by their date, each followed by the clock time.
 */
import { daysAgo, type Moment, writeDate } from '@/i18n/dates'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useToday } from '@/lib/today'

/** Words a time that is still to come: "today 19:00", "Mon, 5 Oct, 09:00". */
export function useWhenLabel() {
  const { text, locale } = useI18n()
  const { clock } = useFormat()
  useToday()
  return (moment: Moment) => {
    const date = new Date(moment)
    // `daysAgo` counts backwards, so tomorrow comes as -1 and turns into 1 here.
    const days = -daysAgo(date)
    if (days === 0) return `${text.postQueue.today.toLowerCase()} ${clock(date)}`
    if (days === 1) return `${text.postQueue.tomorrow.toLowerCase()} ${clock(date)}`
    return `${writeDate(date, 'weekdayDay', locale)}, ${clock(date)}`
  }
}
