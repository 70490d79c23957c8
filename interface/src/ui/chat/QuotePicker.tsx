/*
 * Opens a sheet with a message's words in a read-only field, where a stretch can be selected for a
 * reply to quote. QuotePicker opens and closes with the message; Choice follows the selection and
 * hands the fragment up through onQuote. Choice is keyed by the message's id, so another message
 * starts without the old selection. Closing after a quote is left to the caller.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import type { Selection } from '@/lib/text/format'
import { quoteFragment } from '@/lib/text/quote'
import { parseRich } from '@/lib/text/rich'
import { Glass } from '@/ui/backdrop/Glass'
import { onSelection } from '@/ui/composer/on-selection'
import { CardSheet } from '@/ui/kit/CardSheet'
import { keepHeight } from '@/ui/kit/fit-height'
import { SheetCancel, SheetRow } from '@/ui/kit/sheet'
import { TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import css from './QuotePicker.module.css'

type Props<Quoted> = {
  /** The sheet is open while it is there. */
  message: Quoted | null
  onClose: () => void
  onQuote: (message: Quoted, fragment: string) => void
}

/** Shows a message's words, to choose those that a reply quotes. */
export function QuotePicker<Quoted extends Pick<MessageView, 'id' | 'body'>>({
  message,
  onClose,
  onQuote,
}: Props<Quoted>) {
  const { chat } = useI18n().text
  return (
    <CardSheet visible={message !== null} label={chat.quoteAction} onClose={onClose}>
      {message && (
        <Choice key={message.id} body={message.body} onQuote={fragment => onQuote(message, fragment)} />
      )}
      <SheetCancel onPress={onClose} />
    </CardSheet>
  )
}

function Choice({ body, onQuote }: { body: string; onQuote: (fragment: string) => void }) {
  const { chat } = useI18n().text
  const [selection, select] = useState<Selection>()
  // Made once, so the ref stays the same function. A new one at each render would have React
  // detach and attach the field every time, also after each change of selection. The function it
  // returns undoes both attachments when the field goes.
  const [attach] = useState(() => (input: TextInputElement) => {
    const field = input as HTMLTextAreaElement
    const stops = [onSelection(field, select), keepHeight(field)]
    return () => {
      for (const stop of stops) stop()
    }
  })
  // A bare caret is no selection: 3 to 3 offers the whole message, 3 to 8 offers the quote.
  const some = selection !== undefined && selection.start !== selection.end
  const quote = () => {
    // The selection counts in the plain text that the field shows, while body still has its
    // formatting, so quoteFragment gets both. An empty result does nothing.
    const fragment = quoteFragment(body, selection)
    if (fragment) onQuote(fragment)
  }
  return (
    <Glass strong contentClassName={css.card}>
      <Txt className={css.hint} variant="callout" tone="muted">
        {chat.quoteHint}
      </Txt>
      <TextInput
        className={css.words}
        multiline
        editable={false}
        dir="auto"
        value={parseRich(body).plain}
        ref={attach}
      />
      <SheetRow
        icon="chatbox-ellipses-outline"
        label={some ? chat.quoteAction : chat.quoteWhole}
        onPress={quote}
      />
    </Glass>
  )
}
