import { type ReactNode, useEffect, useState } from 'react'
import { isGifReaction } from '@/lib/gifs/reaction'
import { reactionKey } from '@/lib/messenger/message-list'
import type { Reaction } from '@/lib/messenger/records/message'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import { StickerImage } from '@/ui/stickers/StickerImage'
import css from './reactions.module.css'

const MOST_POPPED = 2000

/** In which state each chip has popped last: scrolled away and back, it doesn't pop again. */
const popped = new Map<string, string>()

function remember(chip: string, state: string) {
  popped.delete(chip)
  popped.set(chip, state)
  if (popped.size > MOST_POPPED) popped.delete(popped.keys().next().value!)
}

/** Has its state as key, so that each new one starts afresh. */
function Pops({ chip, state, children }: { chip: string; state: string; children: ReactNode }) {
  const [pops] = useState(() => popped.get(chip) !== state)
  useEffect(() => remember(chip, state), [chip, state])
  return <span className={`${css.chip} ${pops ? css.pops : ''}`}>{children}</span>
}

/** The picture of a sticker or GIF, or the emoji that stands for it. */
export function ReactionFace({ emoji, sticker }: Pick<Reaction, 'emoji' | 'sticker'>) {
  if (!sticker) return emoji
  const className = `${css.face} ${isGifReaction(sticker) ? css.gif : ''}`
  return <StickerImage id={sticker} className={className} otherwise={emoji} />
}

type Props = {
  reaction: Reaction
  /** The message or comment that has it. */
  owner: string
  onPress: () => void
  /** Stands under a bubble instead of inside it. */
  pill?: boolean
}

export function ReactionChip({ reaction, owner, onPress, pill }: Props) {
  const { emoji, sticker, count, mine } = reaction
  const state = `${count}${mine}`
  return (
    <Pressable
      className={`${measures.reaction} ${css.reaction} ${pill ? css.pill : ''} ${mine ? css.mine : ''}`}
      accessibilityLabel={`${emoji} ${count}`}
      aria-pressed={mine}
      data-contrast="edge"
      onPress={onPress}
    >
      <Pops key={state} chip={`${owner} ${reactionKey(reaction)}`} state={state}>
        <ReactionFace emoji={emoji} sticker={sticker} />
        {count > 1 && <span className={css.count}>{count}</span>}
      </Pops>
    </Pressable>
  )
}
