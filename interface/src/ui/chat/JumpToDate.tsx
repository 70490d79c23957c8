/*
 * Draws a sheet with one month as a grid and reports the day pressed; looking up messages is left
 * to the owner, who says through `busy` which day is pending. The month shown is the only state,
 * and it begins at `initial` with each opening. Days and month buttons are bounded by the earliest
 * message and by today on the server's clock.
 */
import { useState } from 'react'
import { writeDate } from '@/i18n/dates'
import { useI18n } from '@/i18n/i18n'
import { dayKeyOf, dayStart, monthGrid, monthOf, sameMonth } from '@/lib/calendar'
import { haptics } from '@/lib/haptics'
import { serverNow } from '@/lib/server-time'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import css from './JumpToDate.module.css'

type Props = {
  visible: boolean
  /** The day whose month is shown first. */
  initial: Date
  /**
   * Null sets no lower bound, so one can go back without limit until the date is known.
   */
  earliest: Date | null
  /** The `dayKeyOf` of days that have a dot. */
  marked: ReadonlySet<string>
  /** The day that is being looked up. */
  busy: Date | null
  onPick: (day: Date) => void
  onClose: () => void
}

/**
 * Months count from 0, so this is 1 January 2024, a Monday. The first week of its grid supplies
 * the weekday headings, with the dates 1 to 7 as distinct keys.
 */
const A_MONDAY = new Date(2024, 0, 1)

/** A month, to choose a day of the history from. */
export function JumpToDate({ visible, onClose, ...rest }: Props) {
  const { chat } = useI18n().text
  return (
    <CardSheet visible={visible} label={chat.jumpToDate} onClose={onClose} className={css.place}>
      <Glass strong radius={28} contentClassName={css.card}>
        <Txt variant="headline">{chat.jumpToDate}</Txt>
        {/* Mounts with each opening, so it starts at the day it was opened from. */}
        <Calendar {...rest} />
      </Glass>
    </CardSheet>
  )
}

function Calendar({ initial, earliest, marked, busy, onPick }: Omit<Props, 'visible' | 'onClose'>) {
  const { text, locale: own } = useI18n()
  // The grid has the days of this calendar, while Persian dates are written in another one.
  const locale = new Intl.Locale(own, { calendar: 'gregory' }).toString()
  // Read at mount only; a later change of `initial` doesn't move the month being looked at.
  const [month, show] = useState(() => monthOf(initial))
  const today = dayStart(new Date(serverNow()))
  const from = dayKeyOf(initial)
  const first = earliest && dayStart(earliest)
  // Some languages write months and weekdays in lower case, which would look odd standing alone as
  // a heading.
  const capital = (word: string) => word.charAt(0).toLocaleUpperCase(locale) + word.slice(1)
  // Both ends are included: with the first message on 10 May and today 20 May, the 10th and the
  // 20th can be picked, the 9th and the 21st can't. Both bounds are starts of days, so the hour of
  // the first message doesn't shut out its own day.
  const isOff = (day: Date) => !sameMonth(day, month) || day > today || (first !== null && day < first)
  // Sets no bounds itself; the two buttons are disabled at the first and last month instead.
  const step = (by: number) => () => show(monthOf(month, by))
  return (
    <>
      <div className={css.head}>
        <IconButton
          icon="chevron-back"
          tone="plain"
          size={40}
          accessibilityLabel={text.chat.jumpMonthBack}
          disabled={first !== null && month <= monthOf(first)}
          onPress={step(-1)}
        />
        <Txt variant="bodyStrong" aria-live="polite">
          {capital(writeDate(month, 'month', locale))}
        </Txt>
        <IconButton
          icon="chevron-forward"
          tone="plain"
          size={40}
          accessibilityLabel={text.chat.jumpMonthForward}
          disabled={month >= monthOf(today)}
          onPress={step(1)}
        />
      </div>
      <TabStop className={css.grid} takesFocus>
        {monthGrid(A_MONDAY)[0]!.map(day => (
          <Txt key={day.getDate()} className={css.weekday} variant="caption" tone="faint">
            {capital(writeDate(day, 'weekday', locale).replace('.', ''))}
          </Txt>
        ))}
        {monthGrid(month)
          .flat()
          .map(day => {
            const key = dayKeyOf(day)
            const off = isOff(day)
            const isBusy = busy !== null && dayKeyOf(busy) === key
            // Days of the neighbouring months keep an empty cell, or the 1st would slip out of its
            // weekday's column.
            if (!sameMonth(day, month)) return <span key={key} />
            // While a day is looked up all days are disabled, so a second pick can't start before
            // the first is answered. Today is marked as the current date even when the calendar
            // was opened from it.
            return (
              <Pressable
                key={key}
                className={`${css.day} ${isBusy ? css.busy : ''}`}
                // Else the keyboard begins at the 1st, where there may be nothing to jump to.
                aria-current={key === dayKeyOf(today) ? 'date' : key === from || undefined}
                data-marked={(marked.has(key) && !off) || undefined}
                disabled={off || busy !== null}
                accessibilityLabel={writeDate(day, 'dayYear', locale)}
                onPress={() => {
                  haptics.select()
                  onPick(day)
                }}
              >
                {isBusy ? <Spinner size={16} /> : day.getDate()}
              </Pressable>
            )
          })}
      </TabStop>
    </>
  )
}
