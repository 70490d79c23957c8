/*
 * Keeps the words being written and hands them, trimmed, to the chat's session. Blank input is
 * ignored. Enter and the button share one send, which empties the field, sends without waiting for
 * the outcome, and scrolls to the newest message.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Glass } from '@/ui/backdrop/Glass'
import { IconButton } from '@/ui/kit/IconButton'
import { TextInput } from '@/ui/kit/TextInput'
import css from './Chat.module.css'
import type { ChatBody } from './chat-body'

/** A line to write in. */
export function PlainField({ body }: { body: ChatBody }) {
  const { chat } = useI18n().text
  const [words, setWords] = useState('')
  const send = () => {
    const text = words.trim()
    if (!text) return
    setWords('')
    // The session is asked for at this moment, not taken from an earlier render.
    void body.now().session.send(text)
    body.scrollToNewest()
  }
  return (
    <div className={css.field}>
      <Glass className={css.line} contentClassName={css.input}>
        <TextInput
          value={words}
          onChangeText={setWords}
          onSubmitEditing={send}
          placeholder={chat.placeholder}
        />
      </Glass>
      <IconButton icon="arrow-up" tone="brand" accessibilityLabel={chat.send} onPress={send} />
    </div>
  )
}
