/*
 * Gathers what can be chosen into one list and draws it in one loop. The quick emoji come first,
 * then one remembered sticker reaction, then the buttons for more reactions and for the menu, each
 * of these three only if its condition holds. Choices are kept nowhere here: the lists of chosen
 * ones come in as props and each press goes out through a callback.
 */
import type { CSSProperties, ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { type RichReaction, useQuickReactions, useRichReaction } from '@/lib/reactions/reactions'
import { Glass } from '@/ui/backdrop/Glass'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { ReactionFace } from './ReactionChip'
import css from './reactions.module.css'

type Props = {
  /** For narrow lanes. */
  compact?: boolean
  /** My reactions: plain ones by emoji, the others by sticker. */
  chosen: readonly string[]
  chosenStickers: readonly string[]
  onPick?: (emoji: string) => void
  onPickRich?: (reaction: RichReaction) => void
  onMoreReactions?: () => void
  /** Opens the message's menu, which a tall message doesn't have beside it. */
  onMore?: () => void
}

/** The row of reactions at a picked message. */
export function InlineReactions(props: Props) {
  const { compact = false, chosen, chosenStickers, onPick, onPickRich, onMoreReactions, onMore } = props
  const { text } = useI18n()
  const quick = useQuickReactions()
  const remembered = useRichReaction()
  // The remembered reaction gives way to the menu's button: with `onMore` set it is left out even
  // if it could be picked. The hook above still runs either way, as hooks must.
  const rich = !onMore && onPickRich ? remembered : null

  // `chosen` stays undefined for the two buttons that only open something. React then leaves
  // `aria-pressed` out, while an emoji that isn't chosen gets "false" and is still announced as a
  // toggle.
  type Choice = { label: string; chosen?: boolean; press?: () => void; face: ReactNode }
  // The order of this list is the order on screen. The index is also the key and the `--place`
  // that the styles receive, so an entry put in earlier shifts all that follow.
  const choices: Choice[] = quick.map(emoji => ({
    label: emoji,
    chosen: chosen.includes(emoji),
    press: () => onPick?.(emoji),
    face: emoji,
  }))
  if (rich)
    choices.push({
      label: rich.emoji,
      chosen: chosenStickers.includes(rich.sticker),
      press: () => onPickRich?.(rich),
      face: <ReactionFace {...rich} />,
    })
  if (onMoreReactions)
    choices.push({ label: text.reactionPicker.open, press: onMoreReactions, face: <Icon name="add" /> })
  if (onMore)
    choices.push({
      label: text.chat.more,
      press: onMore,
      face: <Icon name="ellipsis-horizontal" size={20} />,
    })

  return (
    <Glass
      strong
      className={`${css.picker} ${compact ? measures.inlinePickerCompact : measures.inlinePicker}`}
      contentClassName={measures.inlinePickerRow}
    >
      {choices.map(({ label, chosen: marked, press, face }, place) => (
        <Pressable
          key={place}
          className={`${compact ? measures.inlineChoiceCompact : measures.inlineChoice} ${css.choice}`}
          style={{ '--place': place } as CSSProperties}
          accessibilityLabel={label}
          aria-pressed={marked}
          onPress={press}
        >
          <span className={`${css.grows} ${marked ? css.chosen : ''}`}>{face}</span>
        </Pressable>
      ))}
    </Glass>
  )
}
