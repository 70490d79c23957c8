/*
 * Lets a person choose a moment and hands it out as an ISO text. The outer component supplies the
 * sheet and the conversion; the inner one holds the chosen moment as a number of milliseconds.
 * Presets answer at once, whereas days and steppers only move the moment until the confirm button
 * is pressed. What is near or past is judged by the server's time.
 */
import { useEffect, useReducer, useState } from 'react'
import { writeDate } from '@/i18n/dates'
import { useI18n } from '@/i18n/i18n'
import { dayStart } from '@/lib/calendar'
import { haptics } from '@/lib/haptics'
import {
  canBePicked,
  firstMoment,
  MINUTE_STEP,
  nextDays,
  onDay,
  quickMoments,
} from '@/lib/messenger/send-later'
import { serverNow } from '@/lib/server-time'
import { later } from '@/lib/timers'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { useWhenLabel } from './useWhenLabel'
import css from './WhenPicker.module.css'

type Props = {
  visible: boolean
  /** Where it opens, while that still lies ahead. */
  initial?: string
  title?: string
  /** With the moment as an ISO text. The picker stays until `visible` says otherwise. */
  onPick: (sendAt: string) => void
  onClose: () => void
}

/**
 * In milliseconds, for the steps as well as for the timer.
 */
const MINUTE = 60_000

/** A moment in the time to come: one press for the usual ones, or any day and time. */
export function WhenPicker({ visible, title, onClose, initial, onPick }: Props) {
  const { postQueue } = useI18n().text
  const heading = title ?? postQueue.pickTime
  // The `key` matters when `initial` changes while the sheet is open: the state in Choice reads it
  // only on mounting, so a new key is needed to start over from it.
  return (
    <CardSheet visible={visible} label={heading} onClose={onClose}>
      <Glass strong contentClassName={css.card}>
        <Txt variant="headline">{heading}</Txt>
        {/* Mounts with each opening, so that it starts from the present time. */}
        <Choice key={initial} initial={initial} onPick={moment => onPick(new Date(moment).toISOString())} />
      </Glass>
    </CardSheet>
  )
}

function Choice({ initial, onPick }: { initial?: string; onPick: (moment: number) => void }) {
  const { text, fill, locale } = useI18n()
  const { postQueue } = text
  const label = useWhenLabel()
  // Fixed at mounting, so the presets and the row of days do not shift while the person is
  // choosing.
  const [opened] = useState(serverNow)
  const [moment, setMoment] = useState(() => firstMoment(opened, initial))
  const quick = quickMoments(opened)
  // The clock below reads its hours and minutes in the device's time zone.
  const date = new Date(moment)

  // A moment chosen a while ago can come too near.
  const [, look] = useReducer((looks: number) => looks + 1, 0)
  // Renders once more just after the moment has come closer than a minute, so that the confirm
  // button is judged anew. For a moment 300,000 ms ahead the wait is 240,001 ms, which leaves
  // 59,999. For one already nearer than that the wait is zero.
  useEffect(() => later(Math.max(0, moment - serverNow() - MINUTE + 1), look), [moment])

  // Steps move the whole moment, not a single digit pair: an hour less at 00:30 gives 23:30 of the
  // day before, and the marked day follows. Nothing is clamped here; a moment that cannot be
  // picked disables the confirm button instead.
  const step = (minutes: number) => () => {
    haptics.tap()
    setMoment(moment + minutes * MINUTE)
  }
  // A preset whose time is null leaves no button.
  const preset = (name: string, at: number | null) =>
    at !== null && (
      <Pressable
        className={css.pill}
        onPress={() => {
          haptics.select()
          onPick(at)
        }}
      >
        {name}
      </Pressable>
    )
  // Names go by position: index 0 is today, 1 is tomorrow, and from 2 on the lookup is undefined
  // and the written date takes over. This relies on `nextDays` starting with today.
  const dayName = (day: number, index: number) =>
    [postQueue.today, postQueue.tomorrow][index] ?? writeDate(new Date(day), 'weekdayDay', locale)

  return (
    <>
      <TabStop className={css.presets} takesFocus>
        {preset(postQueue.inHour, quick.inHour)}
        {preset(postQueue.tonight, quick.tonight)}
        {preset(postQueue.tomorrowMorning, quick.tomorrowMorning)}
      </TabStop>
      <TabStop className={css.days}>
        {nextDays(opened).map((day, index) => (
          <Pressable
            key={day}
            className={css.pill}
            aria-pressed={dayStart(date).getTime() === day}
            onPress={() => {
              haptics.select()
              setMoment(onDay(moment, day))
            }}
          >
            {dayName(day, index)}
          </Pressable>
        ))}
      </TabStop>
      <div className={css.clock}>
        <Stepper value={date.getHours()} onLess={step(-60)} onMore={step(60)} />
        <Txt variant="title">:</Txt>
        <Stepper value={date.getMinutes()} onLess={step(-MINUTE_STEP)} onMore={step(MINUTE_STEP)} />
      </div>
      <PrimaryButton
        label={fill(postQueue.confirmTime, { when: label(moment) })}
        disabled={!canBePicked(moment, serverNow())}
        onPress={() => {
          haptics.success()
          onPick(moment)
        }}
      />
    </>
  )
}

type StepperProps = { value: number; onLess: () => void; onMore: () => void }

/**
 * Shows a value it does not change itself, padded to two digits, so 5 reads "05". The live region
 * has a screen reader speak the new value after a press.
 */
const Stepper = ({ value, onLess, onMore }: StepperProps) => (
  <div className={css.stepper}>
    <Pressable className={css.step} accessibilityLabel="−" onPress={onLess}>
      −
    </Pressable>
    <Txt className={css.value} variant="title" aria-live="polite">
      {String(value).padStart(2, '0')}
    </Txt>
    <Pressable className={css.step} accessibilityLabel="+" onPress={onMore}>
      +
    </Pressable>
  </div>
)
