/*
 * Shows a bot's sign-in token in one of three ways: as a hint when the token itself is unknown,
 * masked, or in full. The component keeps no state: the token, whether it is revealed and whether
 * a request runs all come from the caller, and presses go back through the two callbacks. Copying
 * takes the token itself, so it works while the text on show is still masked.
 */
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import { askConfirm } from '@/lib/dialogs'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { maskedToken } from './bot-form'
import css from './manage.module.css'

type Props = {
  /** Null: it was issued before this page was opened. */
  token: string | null
  /**
   * Used only while the token is null; a null hint becomes four dots.
   */
  hint: string | null
  revealed: boolean
  busy: boolean
  onReveal: () => void
  onRotate: () => void
}

/** With what a bot's program signs in. */
export function TokenGroup({ token, hint, revealed, busy, onReveal, onRotate }: Props) {
  const { text, fill } = useI18n()
  const { bots, common } = text
  // The row only asks: onRotate runs from the dialog's danger button, so cancelling changes
  // nothing.
  const ask = () =>
    askConfirm(
      bots.tokenRotateQuestion,
      bots.tokenRotateCopy,
      { label: bots.tokenRotate, danger: true, onPress: onRotate },
      common.cancel,
    )
  return (
    <ListGroup header={bots.token} inset={ROW_PAD} footer={token ? bots.tokenOnce : bots.tokenUnknown}>
      {token ? (
        <div className={css.token}>{revealed ? token : maskedToken(token)}</div>
      ) : (
        <ListRow title={fill(bots.tokenHidden, { hint: hint ?? '····' })} />
      )}
      {token && !revealed && <ListRow title={bots.tokenShow} chevron={false} onPress={onReveal} />}
      {token && (
        <ListRow
          title={bots.tokenCopy}
          chevron={false}
          onPress={() => void copyPressed(token, bots.tokenCopied)}
        />
      )}
      <ListRow title={bots.tokenRotate} chevron={false} loading={busy} onPress={ask} />
    </ListGroup>
  )
}
