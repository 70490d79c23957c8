/*
 * Shows one report from top to bottom: reason and time, the person, how many reports share the
 * subject, the reported words, the evidence, and the actions. The card comes from the desk's
 * queue, while the evidence is fetched by `useEvidence` once the box is in view. A finished action
 * raises `deeds`, which goes back into that hook and so closes the circle.
 */
import { memo, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { colorForId } from '@/theme/tokens'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Txt } from '@/ui/kit/Txt'
import type { Card } from '../desk'
import { handleOf, joined, Mark, StaffCard } from '../parts'
import parts from '../parts.module.css'
import { Said } from '../Said'
import { Actions } from './Actions'
import { Context, Media } from './EvidenceView'
import css from './ReportCard.module.css'
import { useEvidence } from './useEvidence'

/**
 * A reason that isn't listed here gets blue where it is looked up.
 */
const REASON_TINTS: Record<string, string> = {
  violence: TILE_COLOR.red,
  sexual: TILE_COLOR.red,
  harassment: TILE_COLOR.orange,
  fraud: TILE_COLOR.purple,
  spam: TILE_COLOR.gray,
}

/**
 * For people to tell reports apart; keys and calls to the server use the full id.
 */
export const shortId = (id: string) => id.slice(0, 8)

/**
 * `memo` compares the card by identity, so it is drawn again when a load puts a new object in its
 * place.
 */
export const ReportCard = memo(function ReportCard({ card }: { card: Card }) {
  const { text, fill } = useI18n()
  const { mod } = text
  const { listTime } = useFormat()
  // Has to sit on the outer element, which is there from the first render: the hook starts to
  // watch it when it mounts.
  const box = useRef<HTMLDivElement>(null)
  // Only its change counts. For a report with context, going from 0 to 1 makes the evidence be
  // asked for again even if the last answer is a minute old; for one about media the `removed`
  // flag decides instead.
  const [deeds, setDeeds] = useState(0)
  const { media, context, error } = useEvidence(card, deeds, box)
  const { id, reason, reported_name: name, reported_user_id: person, closed } = card
  // Widened to plain strings, so that a reason without a text can be looked up too; it is then
  // shown as the server sent it.
  const reasons: Record<string, string> = mod.reasons
  // An empty title counts as none. Then a direct chat is named as such, and whatever else is left
  // is an unknown place.
  const place = card.conversation_title || (card.conversation_kind === 'dm' ? mod.placeDm : mod.placeUnknown)
  return (
    <div ref={box} className={closed ? css.closed : undefined}>
      <StaffCard name={joined(reasons[reason] ?? reason, name, shortId(id))}>
        <div className={parts.marks}>
          <Mark tint={REASON_TINTS[reason] ?? TILE_COLOR.blue}>{reasons[reason] ?? reason}</Mark>
          <Txt variant="caption" tone="muted">
            {listTime(card.created_at)}
          </Txt>
          <Txt variant="caption" tone="muted" className={css.end}>
            {closed && <Icon name="checkmark" size={14} />}
            {shortId(id)}
          </Txt>
        </div>
        <div className={css.who}>
          <Avatar label={letterOf(name ?? '')} color={colorForId(person ?? id)} size={36} />
          <div className={parts.names}>
            <Txt variant="bodyStrong">{name || '—'}</Txt>
            <Txt variant="caption" tone="muted">
              {joined(handleOf(card.reported_velmo_id), place)}
            </Txt>
          </div>
        </div>
        {card.same_subject > 1 && (
          <div className={parts.marks}>
            <Mark tint={TILE_COLOR.orange}>{fill(mod.sameSubject, { count: card.same_subject })}</Mark>
          </div>
        )}
        {card.details && <Txt className={parts.words}>{card.details}</Txt>}
        {(card.message_body || card.message_stickers) && (
          <blockquote className={css.quote}>
            <Said
              type={card.message_type}
              body={card.message_body}
              stickers={card.message_stickers}
              lines={12}
            />
          </blockquote>
        )}
        {media && media.length > 0 && <Media items={media} />}
        {context && context.length > 0 && <Context messages={context} />}
        {error && (
          <Txt variant="callout" tone="muted">
            {error}
          </Txt>
        )}
        <Actions card={card} onDone={() => setDeeds(now => now + 1)} />
      </StaffCard>
    </div>
  )
})
