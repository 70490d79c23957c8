/*
 * Shows the state of an inline query to a bot as one of three things: a note while there is
 * nothing to pick, a strip of pictures, or rows with text. The phase of the state chooses the
 * note, and the results themselves decide between strip and rows. A pick hands the whole result to
 * the caller; nothing is sent from here.
 */
import { useI18n } from '@/i18n/i18n'
import type { InlineResult } from '@/lib/messenger/areas/bots'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import type { InlineState } from './chat-bots'
import css from './panels.module.css'

const media = new Set(['photo', 'gif', 'mpeg4_gif', 'video', 'sticker'])

const icons: Record<string, IconName> = {
  audio: 'musical-notes-outline',
  voice: 'musical-notes-outline',
  document: 'document-outline',
  location: 'location-outline',
  venue: 'location-outline',
  contact: 'person-outline',
}

function iconOf(type: string): IconName {
  if (media.has(type)) return 'image-outline'
  // The type is a free string, and a plain lookup would also find inherited names such as
  // 'constructor'.
  return Object.hasOwn(icons, type) ? icons[type]! : 'document-text-outline'
}

type Props = { state: InlineState; edge: number; onPick: (result: InlineResult) => void }

/** What a bot has found for the words after its name. */
export function BotInlineResults({ state, edge, onPick }: Props) {
  const { text, fill } = useI18n()
  const { bots } = text
  // Only the ready phase has an answer to read, so loading and failed count as empty and end in
  // the note below.
  const found = state.phase === 'ready' ? state.answer.results : []
  const place = {
    style: { marginInline: edge },
    // The text keeps the focus.
    onMouseDown: (event: React.MouseEvent) => event.preventDefault(),
  }
  if (!found.length) {
    // Keyed by phase. The ready text is reached only when the answer came with no results.
    const notes = {
      loading: fill(bots.inlineLoading, { handle: state.handle }),
      failed: bots.inlineFailed,
      ready: bots.inlineEmpty,
    }
    return (
      <div className={`${css.panel} ${css.note}`} role="status" {...place}>
        {state.phase === 'loading' && <Spinner size={16} />}
        <Txt variant="callout" tone="muted">
          {notes[state.phase]}
        </Txt>
      </div>
    )
  }
  // One result without a thumbnail, or of a type outside media, turns the whole list into rows:
  // nine photos and one article make ten rows. The list is not empty here, which every would take
  // for true.
  const pictured = found.every(({ type, thumbUrl }) => media.has(type) && thumbUrl)
  // The position is part of each key, so two results with the same id don't clash.
  return (
    <TabStop className={`${css.panel} ${pictured ? css.strip : css.rows}`} {...place}>
      {found.map((result, n) =>
        pictured ? (
          <Pressable
            key={`${result.id} ${n}`}
            className={css.tile}
            accessibilityLabel={result.title || result.type}
            onPress={() => onPick(result)}
          >
            <img src={result.thumbUrl!} alt="" loading="lazy" referrerPolicy="no-referrer" />
          </Pressable>
        ) : (
          <Result key={`${result.id} ${n}`} result={result} onPress={() => onPick(result)} />
        ),
      )}
    </TabStop>
  )
}

function Result({ result, onPress }: { result: InlineResult; onPress: () => void }) {
  // Title, description and picture may each be missing. The label falls back to the type, so that
  // a row is never without a name.
  const { type, title, description, thumbUrl } = result
  return (
    <Pressable className={css.result} accessibilityLabel={title || description || type} onPress={onPress}>
      {thumbUrl ? (
        <img className={css.picture} src={thumbUrl} alt="" loading="lazy" referrerPolicy="no-referrer" />
      ) : (
        <span className={css.sign}>
          <Icon name={iconOf(type)} size={20} />
        </span>
      )}
      <span className={css.texts}>
        {title && (
          <Txt variant="calloutStrong" numberOfLines={1}>
            {title}
          </Txt>
        )}
        {description && (
          <Txt variant="caption" tone="muted" numberOfLines={2}>
            {description}
          </Txt>
        )}
      </span>
    </Pressable>
  )
}
