/*
 * Shows above the composer which message is being edited or answered, and lets a part of the
 * answered one be chosen as a quote. The state lives in the chat's body: reply, quote and editing
 * are read from there, and cancelling writes them back as null. Only whether the picker is open is
 * kept here.
 */
import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { plainText, quotePlain } from '@/lib/text/rich'
import { ComposerContext } from '@/ui/composer/bars'
import { hasWords } from '@/ui/message/bubble-kind'
import { quoteLine, quoteThumb } from '@/ui/message/quotes'
import type { ChatBody } from './chat-body'
import { messageNow } from './message-now'
import { QuotePicker } from './QuotePicker'
import { useCloseWhenGone } from './useCloseWhenGone'
import { replyTo } from './writing'

/** The message that is being answered or edited, over the composer. */
export function ReplyBar({ body, edge }: { body: ChatBody; edge: number }) {
  const { chat, common } = useI18n().text
  // Editing goes first: while it is set, a reply isn't shown, and cancelling the edit clears the
  // reply and its quote too.
  const { reply, editing } = body.use(({ reply, editing }) => ({ reply, editing }))
  const place = { edge, cancelLabel: common.cancel }
  if (editing)
    return (
      <ComposerContext
        {...place}
        icon="pencil"
        title={chat.editingTitle}
        body={plainText(editing.body)}
        onCancel={() => body.set({ editing: null, reply: null, quote: null })}
      />
    )
  return reply && <Reply {...place} body={body} message={reply} />
}

type ReplyProps = { body: ChatBody; message: MessageView; edge: number; cancelLabel: string }

function Reply({ body, message: taken, edge, cancelLabel }: ReplyProps) {
  const { text } = useI18n()
  const { photos } = useFormat()
  // A quote counts only if it was taken from this very message; one left from another is passed
  // over.
  const { quote, title, guarded } = body.use(({ quote, conversation, guarded }) => ({
    quote: quote?.id === taken.id ? quote.text : null,
    title: conversation?.title,
    guarded,
  }))
  // It may have been edited since it was taken.
  const message = body.use(() => messageNow(body, taken.id) ?? taken)
  const [picking, setPicking] = useState(false)
  // Both go together, so that no quote is left without its reply.
  const drop = () => body.set({ reply: null, quote: null })
  useCloseWhenGone([message], drop)
  // A chosen quote is shown in quotation marks and without a thumbnail; otherwise the line sums up
  // the whole message.
  const words = quote ? `“${quotePlain(quote, message.body)}”` : quoteLine(message, text, photos)
  return (
    <>
      <ComposerContext
        icon="arrow-undo"
        edge={edge}
        title={message.senderName || title || text.chat.fallbackTitle}
        body={shownText(words, message.mine)}
        thumb={quote ? null : quoteThumb(message)}
        onPress={hasWords(message) && !guarded ? () => setPicking(true) : undefined}
        pressLabel={text.chat.quoteAction}
        onCancel={drop}
        cancelLabel={cancelLabel}
      />
      <QuotePicker
        message={picking ? message : null}
        onClose={() => setPicking(false)}
        onQuote={(_, fragment) => {
          setPicking(false)
          // Sets the same reply again, now with the fragment. The picker's own message argument
          // can be ignored, since it was given this one.
          replyTo(body, message, fragment)
        }}
      />
    </>
  )
}
