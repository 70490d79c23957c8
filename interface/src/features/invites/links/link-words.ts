/*
 * Puts the state of an invite link into localized words. Expiry is measured with serverNow()
 * rather than read straight from the device's clock. The summary leans on the same expiry check
 * and the same until wording that are also available separately, so a link reads alike wherever
 * they are used.
 */
import { writeDate } from '@/i18n/dates'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { shortLink } from '@/lib/links/invite'
import type { Invite } from '@/lib/messenger/areas/invites'
import { serverNow } from '@/lib/server-time'

const DAY = 86_400_000

export const hasExpired = ({ expiresAt }: Invite) =>
  expiresAt !== null && Date.parse(expiresAt) <= serverNow()

export const nameOf = ({ title, url }: Invite) => title || shortLink(url)

export function useLinkWords() {
  const { text, fill, locale } = useI18n()
  const { clock } = useFormat()
  const { joinLinks } = text

  function until(expiresAt: string) {
    // Less than 24 hours ahead gives a time of day, exactly 24 hours or more a date.
    const soon = Date.parse(expiresAt) - serverNow() < DAY
    const date = soon ? clock(expiresAt) : writeDate(new Date(expiresAt), 'day', locale)
    return fill(joinLinks.until, { date })
  }

  /** What has become of a link so far. */
  function summary(invite: Invite) {
    const { uses, usageLimit, expiresAt, revokedAt, needsApproval, pending } = invite
    const expired = hasExpired(invite)
    // Parts that don't apply are falsy and get filtered out: 3 uses of a limit of 5 say 3 joined
    // and 2 left, and a revoked link mentions no expiry.
    return [
      expired && !revokedAt && joinLinks.expired,
      fill(joinLinks.joined, { count: uses }),
      usageLimit !== null &&
        !needsApproval &&
        fill(joinLinks.left, { count: Math.max(0, usageLimit - uses) }),
      expiresAt && !expired && !revokedAt && until(expiresAt),
      needsApproval && joinLinks.withApproval.toLocaleLowerCase(locale),
      pending > 0 && fill(joinLinks.pending, { count: pending }),
    ]
      .filter(Boolean)
      .join(' · ')
  }
  return { until, summary }
}
