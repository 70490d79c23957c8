/*
 * Writes and sends the messages of one secret chat: text from the field, photos and files from the
 * attach sheet. What is typed lives outside the component, keyed by chat, and is read with
 * useTyped and changed with type(); the message being answered belongs to the parent and is
 * cleared through onReply. Both send and pick do their work inside attempt, whose answer tells
 * send whether to put the words back.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { worksWithoutFinger } from '@/lib/last-press'
import { pickFiles } from '@/lib/media/pick'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { preview } from '../engine/preview'
import type { SecretMessage } from '../engine/records'
import { FileTooLarge } from '../engine/writing'
import { sendSecretFile, sendSecretText } from '../secret'
import { useSecretTexts } from '../texts'
import { readPicked } from './picked'
import css from './SecretComposer.module.css'
import { type, useTyped } from './typed'

type Props = { chat: string; reply: SecretMessage | null; onReply: (message: SecretMessage | null) => void }

export function SecretComposer({ chat, reply, onReply }: Props) {
  const { text } = useI18n()
  const texts = useSecretTexts()
  const { attempt } = useAttempt()
  const field = useRef<TextInputElement>(null)
  const typed = useTyped(chat)
  const [attaching, attach] = useState(false)
  // Only the words to be sent are trimmed, the field keeps what was typed. With nothing but spaces
  // this is empty, which disables the button and makes send() return.
  const words = typed.trim()

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever opens the chat or answers a message writes next
  useEffect(() => {
    if (worksWithoutFinger()) field.current?.focus()
  }, [reply])

  async function send() {
    if (!words) return
    // The field is emptied before the wait, so that what is written meanwhile is a new message.
    // `words` and `reply` still hold this render's values below, so the answered id goes along
    // though onReply has cleared it.
    type(chat, () => '')
    onReply(null)
    field.current?.focus()
    // A failed 'hello' goes in front of what has been typed since: with 'bye' in the field that
    // makes 'hello', a line break, 'bye'.
    const well = await attempt(() => sendSecretText(chat, words, reply?.id))
    // It was stored nowhere: the words are here alone.
    if (!well) type(chat, now => (now ? `${words}\n${now}` : words))
  }

  async function pick(kind: 'photo' | 'file') {
    // No choice may come as null or as an empty list, and both leave `file` undefined; of several
    // files only the first is taken.
    const [file] = (await pickFiles({ accept: kind === 'photo' ? 'image/*' : '' })) ?? []
    if (!file) return
    await attempt(async () => {
      try {
        await sendSecretFile(chat, await readPicked(file, kind))
      } catch (error) {
        // A file over the limit gets its own notice and ends here, so attempt sees no error; any
        // other error is thrown on to it.
        if (!(error instanceof FileTooLarge)) throw error
        notice(text.common.error, texts.tooLarge)
      }
    })
  }

  return (
    <footer className={css.composer}>
      {reply && (
        <div className={css.reply}>
          <Txt variant="callout" tone="muted" className={css.answered} numberOfLines={1}>
            {preview(reply)}
          </Txt>
          <Pressable
            className={css.button}
            accessibilityLabel={text.common.cancel}
            onPress={() => onReply(null)}
          >
            <Icon name="close" size={20} />
          </Pressable>
        </div>
      )}
      <div className={css.line}>
        <Pressable className={css.button} accessibilityLabel={texts.file} onPress={() => attach(true)}>
          <Icon name="attach" size={24} />
        </Pressable>
        <TextInput
          multiline
          ref={field}
          className={css.field}
          dir="auto"
          value={typed}
          onChangeText={words => type(chat, () => words)}
          placeholder={texts.placeholder}
          data-testid="secret-input"
        />
        <Pressable
          className={`${css.button} ${css.send}`}
          accessibilityLabel={text.chat.send}
          disabled={!words}
          data-testid="secret-send"
          // An on-screen keyboard stays.
          onMouseDown={event => event.preventDefault()}
          onPress={() => void send()}
        >
          <Icon name="arrow-up" size={22} />
        </Pressable>
      </div>
      <ActionSheet
        visible={attaching}
        onClose={() => attach(false)}
        actions={[
          { key: 'photo', icon: 'image', label: texts.photo, onPress: () => void pick('photo') },
          { key: 'file', icon: 'document', label: texts.file, onPress: () => void pick('file') },
        ]}
      />
    </footer>
  )
}
