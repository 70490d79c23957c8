import type { ChatCommand } from '@/lib/messenger/areas/bots'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import css from './panels.module.css'

type Props = {
  items: readonly ChatCommand[]
  /** What is free beside it. */
  edge: number
  /** As it is sent. */
  label: (command: ChatCommand) => string
  onPick: (command: ChatCommand) => void
}

/** The commands that one can choose from. */
export const BotCommandList = ({ items, edge, label, onPick }: Props) => (
  <TabStop
    className={`${css.panel} ${css.rows}`}
    style={{ marginInline: edge }}
    // The text keeps the focus.
    onMouseDown={event => event.preventDefault()}
  >
    {items.map(item => (
      <Pressable key={`${item.botId} ${item.command}`} className={css.command} onPress={() => onPick(item)}>
        <Txt className={css.name} variant="calloutStrong" numberOfLines={1}>
          {label(item)}
        </Txt>{' '}
        <Txt className={css.description} variant="callout" tone="muted" numberOfLines={1}>
          {item.description}
        </Txt>
      </Pressable>
    ))}
  </TabStop>
)
