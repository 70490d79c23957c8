/*
 * Gathers the parts used for writing a message: composers in several setups, the time picker, the
 * quote picker, mention chips, and the bars above the field. Live, Speaking, Later and Quote each
 * own their state and print what they were told, so a change in one does not render the others.
 * Writing has no state and lays them out beside fixed samples whose handlers do nothing. Recording
 * goes from MicButton into mode, and from mode back to the button and the recording line.
 */
import { useRef, useState } from 'react'
import { MicButton } from '@/features/recording/MicButton'
import { NoteRecorder } from '@/features/recording/NoteRecorder'
import { RecordingInfo } from '@/features/recording/RecordingInfo'
import type { RecordingState } from '@/features/recording/recording'
import type { MicKind } from '@/features/recording/use-press'
import type { Member } from '@/lib/messenger/areas/admin'
import { MentionChips } from '@/ui/chat/MentionChips'
import { QuotePicker } from '@/ui/chat/QuotePicker'
import { AlbumDraftBar, ClipboardPhotoBar, ComposerContext } from '@/ui/composer/bars'
import { Composer } from '@/ui/composer/Composer'
import type { ComposerHandle } from '@/ui/composer/composer-props'
import { useWhenLabel } from '@/ui/composer/useWhenLabel'
import { WhenPicker } from '@/ui/composer/WhenPicker'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'
import { messageOf } from './parts/messages'

export const title = 'Writing'

const nothing = () => {}
const place = { pad: 12, edge: 0 }
/**
 * Encoding is required: a raw # in the colour would start the URL's fragment and cut the picture
 * short. "#1b6ef3" becomes "%231b6ef3". The size of 9 by 9 matches the width and height given with
 * the album photos.
 */
const picture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="${color}"/></svg>`)}`

/** A composer whose calls are listed under it. */
function Live() {
  const composer = useRef<ComposerHandle>(null)
  const [heard, setHeard] = useState<string[]>([])
  const [editing, setEditing] = useState(false)
  // Makes a listener that adds a line to the log: hear('mention') called with "al" adds mention
  // "al", and with no value adds the bare word. Adding through the previous list keeps all the
  // lines when several calls come before a render.
  const hear = (what: string) => (value?: unknown) =>
    setHeard(before => [...before, value === undefined ? what : `${what} ${JSON.stringify(value)}`])
  // Preventing the default on mouse down keeps the focus in the text field, so an insert acts
  // where the writer left off. The handle is read at the press, when the composer is already
  // mounted.
  const act = (label: string, run: (composer: ComposerHandle) => void) => (
    <Pressable onMouseDown={event => event.preventDefault()} onPress={() => run(composer.current!)}>
      {label}
    </Pressable>
  )
  return (
    <section data-live className={css.column}>
      <Composer
        {...place}
        ref={composer}
        chatId="sample"
        editing={editing}
        onSubmit={text => {
          // Logs the text first, then empties the field from here through the handle.
          hear('submit')(text)
          composer.current!.setText('')
        }}
        onMention={hear('mention')}
        onBotTail={hear('bot')}
        onSendMenu={hear('menu')}
        onInputFocus={hear('focus')}
      />
      <div className={css.row}>
        {act('Same text', each => each.setText(text => text))}
        {act('Set', each => each.setText('Set by the page'))}
        {act('Mention', each => each.insertMention('alice'))}
        {act('Emoji', each => each.insertEmoji('👍'))}
        {act('Table', each => each.insertTable())}
        <Pressable aria-pressed={editing} onPress={() => setEditing(!editing)}>
          Editing
        </Pressable>
      </div>
      <Txt data-heard>{heard.join('\n')}</Txt>
    </section>
  )
}

/** Where a video note can be recorded as well; voices go nowhere. */
function Speaking() {
  // Goes from off to hold or free, whichever MicButton asks for on start; locking moves it to
  // free. Together with kind it decides whether NoteRecorder is mounted.
  const [mode, setMode] = useState<RecordingState['mode']>('off')
  const [kind, setKind] = useState<MicKind>('voice')
  const recorder = useRef<{ stop: (how: 'send' | 'cancel' | 'review') => void }>(null)
  const [said, say] = useState('')
  // A voice ends at once by turning the mode off. A video is asked to stop, and the mode stays on
  // until the recorder calls onClose or onDone; turning it off here would unmount the recorder
  // while it is still finishing.
  const end = (how: 'send' | 'cancel') => () => {
    if (kind === 'video') recorder.current?.stop(how)
    else setMode('off')
    say(`${kind}: ${how}`)
  }
  return (
    <>
      <Composer
        {...place}
        chatId="sample-speaking"
        onSubmit={nothing}
        onCancelRecording={end('cancel')}
        recording={mode !== 'off' && <RecordingInfo mode={mode} since={null} />}
        microphone={
          <MicButton
            canVideo
            mode={mode}
            level={() => -30}
            onStart={(next, what) => {
              // Kind and mode are set together, so a video start mounts the recorder in the same
              // render that leaves off.
              setKind(what)
              setMode(next)
            }}
            onRelease={end('send')}
            onLock={() => setMode('free')}
            onCancel={end('cancel')}
            onSend={end('send')}
          />
        }
      />
      {kind === 'video' && mode !== 'off' && (
        <NoteRecorder
          ref={recorder}
          held={mode === 'hold'}
          onClose={() => setMode('off')}
          onDone={({ durationMs }) => {
            setMode('off')
            // Replaces the earlier line with the rounded length: 12400 ms reads as "video: 12 s".
            say(`video: ${Math.round(durationMs / 1000)} s`)
          }}
        />
      )}
      <Txt data-said>{said}</Txt>
    </>
  )
}

/** Opens the picker, and says what was chosen. */
function Later() {
  const [open, setOpen] = useState(false)
  // Undefined until a time is picked, which also leaves the label off the button. Afterwards it is
  // given back as initial, so the picker starts from the last choice.
  const [picked, setPicked] = useState<string>()
  const label = useWhenLabel()
  return (
    <>
      <Pressable onPress={() => setOpen(true)}>Pick a time{picked && `: ${label(picked)}`}</Pressable>
      <WhenPicker
        visible={open}
        initial={picked}
        onClose={() => setOpen(false)}
        onPick={moment => {
          setPicked(moment)
          setOpen(false)
        }}
      />
    </>
  )
}

/**
 * Mixes bold marks, line breaks and a table. The last cell has doubled bars around "cake", the
 * same character that divides the columns, so the picker has to tell the two apart.
 */
const quotable = {
  ...messageOf('quotable'),
  body: 'Bring the **big map**, the small one ends at the river.\n| Who | What |\n|---|---|\n| Anna | ||cake|| |',
}

/** Opens the words of a message, and says what was quoted. */
function Quote() {
  // Open is turned into the message itself: null keeps the picker shut, and the sample opens it.
  const [open, setOpen] = useState(false)
  const [quoted, setQuoted] = useState('')
  return (
    <>
      <Pressable onPress={() => setOpen(true)}>Quote a message{quoted && `: ${quoted}`}</Pressable>
      <QuotePicker
        message={open ? quotable : null}
        onClose={() => setOpen(false)}
        onQuote={(_, fragment) => {
          setQuoted(fragment)
          setOpen(false)
        }}
      />
    </>
  )
}

/**
 * Colours are taken by position, so another name needs another colour in the list; the ! would
 * hide an undefined one from the type check.
 */
const members = ['Айгерим Омарова', 'Daniyar', 'Somebody with a very long name that has no end'].map(
  (displayName, i): Member => ({
    id: `${i}`,
    velmoId: `person_${i}`,
    displayName,
    avatarColor: ['#1b6ef3', '#f0475b', '#21c36a'][i]!,
    decoration: null,
    role: 'member',
    lastSeenAt: null,
    rights: null,
  }),
)

export default function Writing() {
  // Each composer has a chatId of its own. The "hold" sample pretends to have started 75.4 seconds
  // ago, so its time is already past a minute, while "free" has no start. As this component has no
  // state, typing elsewhere on the page does not move that start.
  return (
    <div className={css.column}>
      <Live />
      <Later />
      <Quote />
      <MentionChips members={members} edge={0} onPick={nothing} />
      <ComposerContext
        {...place}
        icon="arrow-undo"
        title="Айгерим Омарова"
        body="Дорисовала двор. Старую яблоню оставила, вокруг неё будет скамейка"
        cancelLabel="Cancel"
        onCancel={nothing}
        onPress={nothing}
        pressLabel="Quote"
      />
      <AlbumDraftBar
        {...place}
        photos={['#1b6ef3', '#2ac4f4', '#21c36a', '#f0475b', '#93a1b6', '#0e1a2b'].map(color => ({
          uri: picture(color),
          width: 9,
          height: 9,
        }))}
        onOpen={nothing}
        onDrop={nothing}
      />
      <ClipboardPhotoBar {...place} onPaste={nothing} onHide={nothing} />
      <Composer
        {...place}
        chatId="sample-full"
        onSubmit={nothing}
        onAttach={nothing}
        onStickers={nothing}
        onBotCommands={nothing}
        botKeyboard={{ open: false, onToggle: nothing }}
        scheduledCount={2}
        onScheduled={nothing}
      />
      <Composer
        {...place}
        chatId="sample-bot"
        onSubmit={nothing}
        onAttach={nothing}
        onStickers={nothing}
        stickersOpen
        placeholder="Ask for the weather"
        botApp={{ label: 'Weather of the whole week', onOpen: nothing }}
      />
      {(['hold', 'free'] as const).map(mode => (
        <Composer
          key={mode}
          {...place}
          chatId={`sample-${mode}`}
          onSubmit={nothing}
          recording={<RecordingInfo mode={mode} since={mode === 'hold' ? Date.now() - 75_400 : null} />}
          microphone={
            <MicButton
              mode={mode}
              level={() => -30}
              onStart={nothing}
              onRelease={nothing}
              onLock={nothing}
              onCancel={nothing}
              onSend={nothing}
            />
          }
        />
      ))}
      <Speaking />
    </div>
  )
}
