/*
 * Draws a bot's reply keyboard as rows of buttons and hands the pressed key to the caller, which
 * decides what is sent. Without a keyboard in the markup the panel is empty.
 */
import type { KeyboardKey, MessageView } from '@/lib/messenger/records/message'
import { keyText } from '@/lib/messenger/reply-markup'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import css from './panels.module.css'

type Props = {
  /**
   * Only the markup is needed, so any object that has it will do. Rows and keys have no ids; their
   * positions serve as keys.
   */
  message: Pick<MessageView, 'replyMarkup'>
  edge: number
  onPress: (key: KeyboardKey) => void
}

/** The answers that a bot has laid out. */
export const BotKeyboardPanel = ({ message: { replyMarkup }, edge, onPress }: Props) => (
  <TabStop
    className={`${css.panel} ${css.keyboard} ${replyMarkup?.resize_keyboard ? css.small : ''}`}
    style={{ marginInline: edge }}
    // The text keeps the focus.
    onMouseDown={event => event.preventDefault()}
  >
    {replyMarkup?.keyboard?.map((keys, row) => (
      <div key={row} className={css.keys}>
        {keys.map((key, column) => (
          <Pressable key={column} className={css.key} onPress={() => onPress(key)}>
            <Txt className={css.label} variant="callout" numberOfLines={2}>
              {keyText(key)}
            </Txt>
          </Pressable>
        ))}
      </div>
    ))}
  </TabStop>
)
