/*
 * The form for requesting a badge: the conditions and whether they are met, the badges to choose
 * from, a link as proof and a note. The wish belongs to the caller, which gets each edit through
 * onChange; the form decides when it may be sent and calls onSend. After a rejection it also shows
 * the reason, and it stays locked until the time for asking again has come.
 */
import { writeDate } from '@/i18n/dates'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { BadgeState } from '@/lib/messenger/areas/channels'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import { serverNow } from '@/lib/server-time'
import { useByClock } from '@/lib/today'
import { BADGES } from '@/ui/badges/badge-of'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { useAttempt } from '@/ui/kit/useAttempt'
import { useUnsaved } from '@/ui/kit/useUnsaved'

/**
 * A null badge means that none is chosen yet. Link and note are kept as typed; blanks at their
 * ends are left to whoever sends them.
 */
export type Wish = { badge: string | null; link: string; note: string }

/**
 * The most characters for the link, and likewise for the note.
 */
const LONGEST = 300
const PROOF_LINK = /^https?:\/\/[^\s/]+\.[^\s/]+/i

type Props = {
  state: BadgeState
  wish: Wish
  /**
   * Gets just the fields that changed; the caller merges them into the wish.
   */
  onChange: (changes: Partial<Wish>) => void
  onSend: () => Promise<unknown>
}

/** What a request takes. */
export function RequestForm({ state: { checklist, request }, wish, onChange, onSend }: Props) {
  const { badges, privacy } = useI18n().text
  const { attempt, busy } = useAttempt()
  const conditions = useConditions(checklist)
  const retryAfter = request?.status === 'rejected' ? request.retryAfter : null
  // The date while it is still ahead by the server's time, and null once it has passed, so a wrong
  // clock on the device neither shortens nor prolongs the wait. The one value locks the button and
  // gives Declined its date.
  const waits = useByClock(() => (retryAfter && Date.parse(retryAfter) > serverNow() ? retryAfter : null))
  const { badge, link, note } = wish
  // A chosen badge alone is no loss worth asking about, so only typed text counts. While the
  // request is on its way nobody is asked.
  useUnsaved([link, note].some(typed => typed.trim()) && busy === null)
  // The link is tested without the blanks around it, matching what the caller sends. The caller
  // also relies on the check for null, as it passes the badge on as present.
  const ready = badge !== null && !waits && PROOF_LINK.test(link.trim()) && conditions.every(({ met }) => met)

  async function send() {
    // Checked before the attempt starts, so a refused note is never sent and stays in the form to
    // be reworded.
    if (hasObjectionable(note)) return notice(privacy.rudeName, privacy.rudeNameCopy)
    // Without success this ends here, so neither the success haptic nor the notice comes after a
    // failure.
    if (!(await attempt(onSend, { title: privacy.failed, mark: 'send' }))) return
    haptics.success()
    notice(badges.sent)
  }
  return (
    <>
      {request?.status === 'rejected' && <Declined reason={request.reason} until={waits} />}
      <ListGroup header={badges.conditions}>
        {conditions.map(({ text, met }) => (
          <ListRow
            key={text}
            icon={met ? 'checkmark' : 'ellipse-outline'}
            tint={met ? TILE_COLOR.green : TILE_COLOR.gray}
            title={text}
            titleLines={2}
          />
        ))}
      </ListGroup>
      <ListGroup header={badges.choose}>
        {BADGES.map(({ code, icon, color }) => (
          <ListRow
            key={code}
            icon={icon}
            tint={color}
            title={badges.names[code]}
            checked={code === badge}
            onPress={() => {
              haptics.select()
              onChange({ badge: code })
            }}
          />
        ))}
      </ListGroup>
      <ListGroup header={badges.link} footer={badges.linkFooter}>
        <ListField
          value={link}
          onChangeText={typed => onChange({ link: typed })}
          placeholder={badges.linkPlaceholder}
          accessibilityLabel={badges.link}
          keyboardType="url"
          autoCapitalize="none"
          autoCorrect={false}
          maxLength={LONGEST}
        />
      </ListGroup>
      <ListGroup header={badges.note}>
        <ListField
          multiline
          minHeight={72}
          value={note}
          onChangeText={typed => onChange({ note: typed })}
          placeholder={badges.notePlaceholder}
          accessibilityLabel={badges.note}
          maxLength={LONGEST}
        />
      </ListGroup>
      <PrimaryButton
        icon="send"
        label={badges.send}
        disabled={!ready}
        loading={busy !== null}
        onPress={() => void send()}
      />
    </>
  )
}

/**
 * Brings both kinds of checklist into one shape, a text and whether it is met, so that the form
 * draws and tests them alike. A channel has a single condition, a person four.
 */
function useConditions(checklist: BadgeState['checklist']) {
  const { text, fill } = useI18n()
  const { needAvatar, needName, needBio, needDays, needFeed } = text.badges
  if (checklist.kind === 'channel') return [{ text: needFeed, met: checklist.inFeed }]
  // needDays is renamed because the text of that name is in scope already. With 12 days of 30
  // needed, the text gets count 30 and have 12, and the condition isn't met.
  const { hasAvatar, hasName, hasBio, days, needDays: count } = checklist
  return [
    { text: needAvatar, met: hasAvatar },
    { text: needName, met: hasName },
    { text: needBio, met: hasBio },
    { text: fill(needDays, { count, have: days }), met: days >= count },
  ]
}

/** `until`: when one may ask again. */
function Declined({ reason, until }: { reason: string | null; until: string | null }) {
  const { text, fill, locale } = useI18n()
  const { badges } = text
  // Either line may be missing: the reason when none was given, the date once the wait is over.
  // With neither, the footer is undefined rather than an empty string.
  const lines = [
    reason && fill(badges.rejectedReason, { reason }),
    until && fill(badges.retryAfter, { date: writeDate(new Date(until), 'day', locale) }),
  ]
  return (
    <ListGroup footer={lines.filter(Boolean).join('\n') || undefined}>
      <ListRow icon="close" tint="var(--danger)" title={badges.rejected} />
    </ListGroup>
  )
}
