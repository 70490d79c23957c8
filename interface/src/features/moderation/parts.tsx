/*
 * Building blocks that the moderation cards are put together from: buttons, coloured marks, a card
 * with a tab stop of its own, and the lines that describe a chat. They keep no state, so whether a
 * pill is busy or done is up to its caller. The text helpers pass empty strings along for what is
 * lacking, and `joined` drops them.
 */
import type { CSSProperties, ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { Card } from '@/ui/kit/Blocks'
import { Icon } from '@/ui/kit/Icon'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable, type PressableProps } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import css from './parts.module.css'
import type { Place } from './staff'

type PillProps = Omit<PressableProps, 'children' | 'className'> & {
  label: string
  danger?: boolean
  /** It runs. */
  busy?: boolean
  /** It was done, and holds. */
  done?: boolean
}

/**
 * `rest` is spread first, so the class and both aria values set here win over a caller's. `done`
 * left undefined passes no pressed state, which keeps a plain button from being a toggle; false
 * makes it a toggle that is off. While it is busy the spinner takes the place of the checkmark.
 */
export const Pill = ({ label, danger, busy, done, ...rest }: PillProps) => (
  <Pressable
    {...rest}
    className={`${css.pill} ${danger ? css.danger : ''} ${busy ? css.working : ''}`}
    aria-busy={busy || undefined}
    aria-pressed={done}
  >
    {done && !busy && <Icon name="checkmark" size={16} />}
    <span>{label}</span>
    {busy && <Spinner size={18} />}
  </Pressable>
)

export const Pills = ({ children }: { children: ReactNode }) => <div className={css.pills}>{children}</div>

export const Mark = ({ tint, children }: { tint: string; children: ReactNode }) => (
  <span className={css.mark} style={{ '--tint': tint } as CSSProperties}>
    {children}
  </span>
)

/** What belongs to one person, chat or report. Tab goes from one to the next, arrow keys move inside. */
export const StaffCard = ({ name, children }: { name: string; children: ReactNode }) => (
  <Card>
    <TabStop role="group" aria-label={name} className={css.card}>
      {children}
    </TabStop>
  </Card>
)

export const joined = (...parts: (string | false | null | undefined)[]) => parts.filter(Boolean).join(' · ')

export const handleOf = (handle: string | null | undefined) => (handle ? `@${handle}` : '')

/**
 * `||` lets an empty title fall through to the handle, and the empty text of a missing handle to
 * the dash.
 */
export const titleOf = ({ title, handle }: Place) => title || handleOf(handle) || '—'

export function Summary({ place }: { place: Place }) {
  const { text, fill } = useI18n()
  const { mod } = text
  return (
    <div className={css.names}>
      <Txt variant="bodyStrong">{titleOf(place)}</Txt>
      <Txt variant="caption" tone="muted">
        {joined(
          handleOf(place.handle),
          place.kind === 'channel' ? mod.channel : mod.group,
          place.is_public ? mod.open : mod.closed,
          fill(mod.membersCount, { count: place.members }),
        )}
      </Txt>
    </div>
  )
}

export function StateMarks({ place }: { place: Place }) {
  const { mod } = useI18n().text
  // A flag that is undefined counts as off, just like false.
  const marks: [shows: boolean | undefined, tint: string, label: string][] = [
    [place.adult, TILE_COLOR.red, mod.adultOn],
    [place.adult_locked, TILE_COLOR.purple, mod.ratingLocked],
    [place.feed_blocked, TILE_COLOR.orange, mod.feedBlockedNote],
    [place.frozen, TILE_COLOR.blue, mod.frozenNote],
  ]
  const shown = marks.filter(([shows]) => shows)
  if (!shown.length) return null
  return (
    <div className={css.marks}>
      {shown.map(([, tint, label]) => (
        <Mark key={label} tint={tint}>
          {label}
        </Mark>
      ))}
    </div>
  )
}

/** Asks before what can't be taken back. */
export function useQuestion() {
  const { common } = useI18n().text
  // Calling this only asks: `onYes` is handed over as the press of the confirming button.
  return (title: string, copy: string, onYes: () => void) =>
    askConfirm(title, copy, { label: common.done, danger: true, onPress: onYes }, common.cancel)
}
