/*
 * Draws a grid of buttons from records, with at most one small sign on each. A press passes only
 * the button's row and column to `onPress`, so what the button does is decided by the caller. No
 * state is kept here: which button waits comes in through `busy`, and that one shows a spinner in
 * place of both its words and its sign.
 */
import type { InlineButton } from '@/lib/messenger/records/message'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './InlineKeyboard.module.css'

/** Says what a button does besides asking its bot. */
function markOf(button: InlineButton): IconName | undefined {
  if (button.url || button.web_app || button.login_url) return 'open-outline'
  // An empty query counts too.
  const query = button.switch_inline_query ?? button.switch_inline_query_current_chat
  if (query !== undefined) return 'arrow-redo'
  return button.copy_text && 'copy-outline'
}

type Props = {
  rows: InlineButton[][]
  /** "row:column" of the button whose answer is awaited. */
  busy?: string | null
  onPress: (row: number, column: number) => void
}

/** The buttons that a bot hangs under its message. */
export const InlineKeyboard = ({ rows, busy, onPress }: Props) => (
  <div className={css.keyboard}>
    {rows.map((buttons, row) => (
      <div key={row} className={css.row}>
        {buttons.map((button, column) => {
          // Both numbers count from zero, so the first button of the second row waits when `busy`
          // is "1:0". With null or undefined no button does.
          const waits = busy === `${row}:${column}`
          const mark = markOf(button)
          return (
            <Pressable
              key={column}
              className={css.button}
              accessibilityLabel={button.text}
              aria-busy={waits || undefined}
              onPress={() => onPress(row, column)}
            >
              {waits ? <Spinner size={16} /> : <span className={css.text}>{button.text}</span>}
              {mark && !waits && <Icon className={css.mark} name={mark} size={11} />}
            </Pressable>
          )
        })}
      </div>
    ))}
  </div>
)
