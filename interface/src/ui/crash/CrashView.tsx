/*
 * Draws the crash view from an error and the texts its caller passes in, and finds out by itself
 * whether only the network was missing. Until that answer comes it shows the caller's copy with
 * the error's message, path and build. If the line was lost, the network text takes the place of
 * the copy and the details go away. Trying again is left to the actions.
 */
import { useEffect, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { buildLine, cleanAddresses, messageOf } from '@/lib/crash/crash-text'
import { whyMissing } from '@/lib/late-code'
import { whenAnswered } from '@/lib/timers'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './CrashView.module.css'

type Props = {
  error: unknown
  path: string
  icon?: { name: IconName; size: number }
  /** A pane's title is smaller than a screen's. */
  pane?: boolean
  title: string
  copy: string
  /** The first one is the way out. */
  actions: { label: string; onPress: () => void }[]
}

/** What stands in the place of something that broke: what happened, the way out, and details to report. */
export function CrashView({ error, path, icon, pane, title, copy, actions }: Props) {
  const { dbErrors } = useStartI18n().text
  const [lineLost, lose] = useState(false)
  // Asked anew for each error. `lose` is called with false as well as true, so a later error with
  // another cause brings the details back.
  useEffect(() => whenAnswered(whyMissing(error), why => lose(why === 'line')), [error])
  // Empty parts drop out before the join, so a path without a build line has no stray dot after
  // it.
  const details = [cleanAddresses(path), buildLine()].filter(Boolean).join(' · ')
  return (
    <div className={css.screen} role="alert">
      <div className={css.column}>
        {icon && <Icon className={css.icon} {...icon} />}
        <Txt className={pane ? css.paneTitle : css.title}>{title}</Txt>
        <Txt className={css.copy} variant="callout" tone="muted">
          {lineLost ? dbErrors.network_failed : copy}
        </Txt>
        {!lineLost && (
          <div className={css.details}>
            <Txt variant="caption" tone="faint">
              {cleanAddresses(messageOf(error))}
            </Txt>
            {details && (
              <Txt variant="caption" tone="faint">
                {details}
              </Txt>
            )}
          </div>
        )}
        <div className={css.actions}>
          {actions.map(({ label, onPress }, index) => (
            <Pressable key={label} className={index ? css.other : css.primary} onPress={onPress}>
              {label}
            </Pressable>
          ))}
        </div>
      </div>
    </div>
  )
}
