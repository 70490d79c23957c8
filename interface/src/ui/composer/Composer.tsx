/*
 * Lays out the field with the buttons around it, while the typed text itself is left to a writer
 * object outside React's state. The writer takes the field's events and publishes two stores, what
 * the field contains and whether text is selected, and these decide which buttons show. Props flow
 * the other way through a getter, so the writer can stay the same while callbacks change. The
 * parent works on the text through the handle put into `ref`.
 */
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { fill } from '@/i18n/fill'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { Glass } from '@/ui/backdrop/Glass'
import { COMPOSER_ICON, COMPOSER_SIDE } from '@/ui/chat/metrics'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { ScalePressable } from '@/ui/kit/ScalePressable'
import { Spinner } from '@/ui/kit/Spinner'
import { FieldBox, TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import css from './Composer.module.css'
import type { ComposerProps } from './composer-props'
import { FormatBar } from './FormatBar'
import { InnerButtons } from './InnerButtons'
import { createWriter } from './writer'

/**
 * Keeps one writer for as long as the composer is mounted. It gets a function instead of the
 * props, because props captured at its creation would go stale with the next render.
 */
function useWriter(props: ComposerProps) {
  const latest = useRef(props)
  // Without a dependency list this runs after every commit, and as a layout effect before the
  // browser paints, so an event that follows finds the callbacks of the newest render.
  useLayoutEffect(() => {
    latest.current = props
  })
  const [writer] = useState(() => createWriter(() => latest.current))
  // `writer.end` is returned, not called: it is the cleanup, and since the writer does not change
  // it runs when the composer is unmounted.
  useEffect(() => writer.end, [writer])
  return writer
}

type SendProps = { label?: string; busy: boolean; disabled: boolean; onPress(): void; onMenu?(): void }

/**
 * While busy, a spinner replaces the arrow. A long press and the menu event both lead to `onMenu`;
 * without it neither does anything here.
 */
function SendButton({ label, busy, disabled, onPress, onMenu }: SendProps) {
  const { chat } = useI18n().text
  return (
    <ScalePressable
      className={css.send}
      accessibilityLabel={label ?? chat.send}
      aria-busy={busy || undefined}
      disabled={disabled}
      // Writing goes on where it was, and an on-screen keyboard stays.
      onMouseDown={event => event.preventDefault()}
      onPress={onPress}
      delayLongPress={350}
      onLongPress={onMenu}
      onMenu={onMenu}
    >
      {busy ? <Spinner size={18} /> : <Icon name="arrow-up" size={COMPOSER_ICON} />}
    </ScalePressable>
  )
}

/** Where a message is written. It sends nothing itself: whoever shows it is told what the person wants. */
export function Composer(props: ComposerProps) {
  const { edge, frozen = false, microphone, editing, sending = false, onAttach, ref } = props
  const { text } = useI18n()
  const writer = useWriter(props)
  // Sending asks for 'words', the bot's inner buttons ask for 'empty'. The two are tested
  // separately, so do not rewrite one as the negation of the other.
  const content = useStore(writer.content)
  const selected = useStore(writer.selected)
  // `recording` is the element to show in place of the text, and its mere presence switches the
  // whole row to recording.
  const recording = Boolean(props.recording)

  // The handle is the writer's own plus a table command that needs translated headings, which is
  // why it is rebuilt when the language texts change.
  useImperativeHandle(
    ref,
    () => ({
      ...writer.handle,
      // Two columns, their headings made from one pattern with n = 1 and n = 2.
      insertTable: () => writer.insertTable([1, 2].map(n => fill(text.rich.column, { n }))),
    }),
    [writer, text],
  )

  // The last place in the row belongs to the microphone or the send button. With a microphone
  // given, an empty field shows it and typed words bring the send button; during an edit the send
  // button stays even when the field is emptied, but disabled. A running recording keeps the
  // microphone whatever the field holds, since replacing it would unmount it in the middle.
  return (
    <div className={css.whole}>
      {selected && !recording && !frozen && <FormatBar edge={edge} onFormat={writer.format} />}
      <div
        className={`${measures.composer} ${frozen ? measures.composerFrozen : ''}`}
        style={{ paddingInline: edge, paddingBottom: props.pad }}
        inert={frozen}
      >
        {recording ? (
          <IconButton
            tone="glass"
            size={COMPOSER_SIDE}
            icon="trash-outline"
            accessibilityLabel={text.chat.cancelRecording}
            onPress={props.onCancelRecording}
          />
        ) : (
          onAttach && (
            <IconButton
              tone="glass"
              size={COMPOSER_SIDE}
              icon="attach"
              accessibilityLabel={text.chat.attachment}
              onPress={onAttach}
            />
          )
        )}
        <Glass
          className={`${measures.inputShell} ${css.capsule}`}
          contentClassName={`${measures.inputWrap} ${css.content}`}
          radius={COMPOSER_SIDE / 2}
        >
          {props.recording}
          {/* Only hidden while recording: the text lives in it. */}
          <div className={css.writing} hidden={recording}>
            <FieldBox className={css.box}>
              <TextInput
                multiline
                ref={writer.attach as Ref<TextInputElement>}
                className={`${measures.input} ${css.field}`}
                dir="auto"
                enterKeyHint="send"
                defaultValue={writer.draft}
                placeholder={props.placeholder ?? text.chat.placeholder}
                // As a draft, or with what is being edited.
                data-kept=""
                onInput={writer.onInput}
                onKeyDown={event => writer.onKeyDown(event.nativeEvent)}
                onFocus={writer.onFocus}
                onBlur={writer.onBlur}
                onCompositionStart={writer.onCompositionStart}
                onCompositionEnd={writer.onCompositionEnd}
              />
            </FieldBox>
            <InnerButtons {...props} empty={content === 'empty'} />
          </div>
        </Glass>
        {microphone && (recording || (content !== 'words' && !editing)) ? (
          microphone
        ) : (
          <SendButton
            label={props.sendLabel}
            busy={sending}
            disabled={sending || content !== 'words'}
            onPress={writer.submit}
            onMenu={props.onSendMenu}
          />
        )}
      </div>
    </div>
  )
}
