/*
 * Draws the lines below a call's status: its encryption with emoji to compare, the quality of the
 * link and a warning about the battery. Words and tones come from the helpers in `texts`, and an
 * empty label or a null from them makes the matching part disappear.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import type { Call } from '../call'
import css from './StatusBlock.module.css'
import { batteryWarning, linkInfo, securityInfo } from './texts'

/** How safe and how good the line is. */
export function CallStatusBlock({ call }: { call: Call }) {
  const { text, fill } = useI18n()
  // While the state is still waiting, label, emoji and hint are all empty, so none of the three
  // parts is drawn.
  const security = securityInfo(
    useStore(call.now, now => now.security),
    text,
  )
  const warning = batteryWarning(
    useStore(call.now, now => now.battery),
    text,
    fill,
  )
  // The link's line is unmounted while nobody else is there, so it starts closed when somebody
  // comes back.
  const hasPeer = useStore(call.now, now => now.remote.count > 0)
  return (
    <div className={css.block}>
      {security.label && (
        <span className={`${css.security} ${css[security.tone]}`}>
          <Icon name={security.tone === 'plain' ? 'lock-open' : 'lock-closed'} size={11} />
          {security.label}
        </span>
      )}
      {security.emoji && (
        <span className={css.emoji} role="img" aria-label={`${security.emoji} — ${security.hint}`}>
          {security.emoji}
        </span>
      )}
      {security.hint && <span className={css.hint}>{security.hint}</span>}
      {hasPeer && <Link call={call} />}
      {warning && (
        <span className={`${css.line} ${css.fair}`}>
          <Icon name="battery-dead" size={15} />
          {warning}
        </span>
      )}
    </div>
  )
}

/** Its numbers change every other second, and nothing else is drawn with them. */
function Link({ call }: { call: Call }) {
  const { text, fill } = useI18n()
  const { label, detail, tone } = linkInfo(useStore(call.link), text, fill)
  // Stands before the early return because React needs the same hooks in the same order on each
  // render.
  const [open, setOpen] = useState(false)
  // Nothing is known of it yet.
  if (!label) return null
  // Closed, it shows the label alone; open, label and detail joined by a dot. An empty detail is
  // filtered out, which leaves neither a stray separator nor a chevron.
  return (
    <Pressable
      className={`${css.line} ${css[tone]}`}
      hitSlop={8}
      aria-expanded={open}
      onPress={() => setOpen(!open)}
    >
      <span className={css.dot} />
      {(open ? [label, detail] : [label]).filter(Boolean).join(' · ')}
      {detail && <Icon name={open ? 'chevron-up' : 'chevron-down'} size={12} />}
    </Pressable>
  )
}
