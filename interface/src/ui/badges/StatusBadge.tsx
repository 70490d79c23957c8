import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { Icon } from '@/ui/kit/Icon'
import { badgeOf } from './badge-of'
import css from './badges.module.css'

/** What somebody is: a pill with its name, or beside a name only the icon. */
export function StatusBadge({ code, compact = false }: { code: string; compact?: boolean }) {
  const { names } = useI18n().text.badges
  const badge = badgeOf(code)
  if (!badge) return null
  const name = names[badge.code]
  if (compact)
    return (
      <Icon
        className={css.compact}
        name={badge.icon}
        size={13}
        color={badge.color}
        accessibilityLabel={name}
      />
    )
  return (
    <span className={css.pill} style={{ color: badge.color, background: `${badge.color}24` }}>
      <Icon name={badge.icon} size={13} />
      {name}
    </span>
  )
}

/** The badge that the server gives a person or a chat. The last one stands until the next answer. */
export function useBadgeOf(id?: string | null): string | null {
  const api = useMessenger()
  const [code, setCode] = useState<string | null>(null)
  useEffect(() => {
    if (!id || api.placeholder) return
    return whenAnswered(api.badgesFor([id]), badges => setCode(badges[id] ?? null))
  }, [api, id])
  return code
}
