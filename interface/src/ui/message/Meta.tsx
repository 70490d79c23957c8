/*
 * Turns a message into an ordered list of small items, such as its time and its tick, and draws
 * them. The same list is used twice: `metaRoom` makes a run of text from it that takes up about
 * the same width, and `Meta` draws the items themselves. Both must get the same list, or the room
 * won't fit what stands in it.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { effectGlyph, validEffect } from '@/lib/messenger/effects'
import measures from '@/ui/chat/metrics.module.css'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import type { BubbleProps } from './bubble-props'
import css from './Meta.module.css'

type Item = {
  kind: 'views' | 'edited' | 'effect' | 'expires' | 'time' | 'tick' | 'read' | 'failed'
  icon?: IconName
  text?: string
  /** Read out in place of the two. */
  label?: string
}

/**
 * Only the statuses that differ from a plain tick are listed. The others find nothing here and
 * fall back to `SENT`, which the type of this record doesn't reveal.
 */
const TICKS: Record<string, Item> = {
  read: { kind: 'read', icon: 'checkmark-done' },
  pending: { kind: 'tick', icon: 'time-outline' },
}
const SENT: Item = { kind: 'tick', icon: 'checkmark' }

/** What stands behind a message's last word. `own`: on one's own side. */
export function useMeta({ message, showViews, views = message.views }: BubbleProps, own: boolean): Item[] {
  const { text, fill } = useI18n()
  const { clock } = useFormat()
  // A message without a status counts as sent.
  const { editedAt, effect, expiresAt, createdAt, status = 'sent', imported } = message
  const items: Item[] = []
  // Zero views are shown; only an unknown count is left out.
  if (showViews && views !== undefined)
    items.push({
      kind: 'views',
      icon: 'eye-outline',
      text: String(views),
      label: fill(text.privacy.views, { count: views }),
    })
  if (editedAt) items.push({ kind: 'edited', text: text.chat.edited })
  if (effect && validEffect(effect))
    items.push({ kind: 'effect', text: effectGlyph(effect), label: text.effects.replay })
  if (expiresAt) items.push({ kind: 'expires', icon: 'hourglass-outline', label: text.vanish.expiring })
  items.push({ kind: 'time', text: clock(createdAt) })
  // A failure is told on either side and takes the place of the tick. Imported messages get no
  // tick, even on one's own side.
  if (status === 'failed') items.push({ kind: 'failed', icon: 'alert-circle', text: text.chat.notSent })
  else if (own && !imported) items.push(TICKS[status] ?? SENT)
  return items
}

/**
 * A space at which no line may break. For a time of "9:41" and a tick, `metaRoom` gives two of
 * these, "9:41", one more and "MM", where "MM" stands in for the icon's width.
 */
const FIXED = '\u00A0'

/** Keeps room for these behind the last word: about as wide, and never split over two lines. */
export const metaRoom = (items: Item[]) =>
  `${FIXED}${FIXED}${items
    .map(({ icon, text = '' }) => (icon ? 'MM' : '') + text.replaceAll(' ', FIXED))
    .join(FIXED)}`

const PLACES = { inline: measures.metaInline, below: '', chip: css.chip }

type Props = {
  items: Item[]
  place: keyof typeof PLACES
} & Pick<BubbleProps, 'onReplayEffect' | 'onFailed'>

/**
 * The kind can serve as key because `useMeta` adds each kind at most once: a message gets either
 * the failure or a single tick. A second item of one kind would need another key.
 */
export const Meta = ({ items, place, onReplayEffect, onFailed }: Props) => (
  <div className={`${measures.meta} ${css.meta} ${PLACES[place]}`}>
    {items.map(item =>
      item.kind === 'effect' && onReplayEffect ? (
        <Pressable
          key={item.kind}
          hitSlop={10}
          accessibilityLabel={item.label}
          onPress={({ pageX: x, pageY: y, detail }) => {
            haptics.tap()
            // A click made by key has a `detail` of 0 and no place of its own. NaN says so, where
            // 0 would look like the window's corner.
            onReplayEffect(detail > 0 ? { x, y } : { x: Number.NaN, y: Number.NaN })
          }}
        >
          {item.text}
        </Pressable>
      ) : item.kind === 'failed' && onFailed ? (
        <Pressable key={item.kind} hitSlop={10} accessibilityLabel={item.text} onPress={() => onFailed()}>
          <MetaItem {...item} />
        </Pressable>
      ) : (
        // Where it can't be replayed, an effect is only its sign.
        <MetaItem key={item.kind} {...item} label={item.kind === 'effect' ? undefined : item.label} />
      ),
    )}
  </div>
)

function MetaItem({ kind, icon, text, label }: Item) {
  // The words alone make no box of their own.
  if (kind === 'time') return text
  // With a label, icon and text are announced as one image by that name. Without one the role is
  // left out too, and the text is read as it stands.
  return (
    <span className={css[kind]} {...(label && { role: 'img', 'aria-label': label })}>
      {icon && <Icon name={icon} size={kind === 'read' || kind === 'tick' ? 14 : 12} />}
      {text}
    </span>
  )
}
