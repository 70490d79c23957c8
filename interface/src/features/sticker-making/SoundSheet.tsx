/*
 * Gives a sticker a sound, or takes its sound away. The sound hook used by the form holds the
 * recorded or picked source, the chosen cut and a step, and that step decides which controls can
 * be pressed. Saving prepares the cut piece of the source and hands the file to onSave, while
 * removing hands over null. Both run through the same save function, so a failure ends in the same
 * kind of message.
 */
import { useI18n } from '@/i18n/i18n'
import { LONGEST_PIECE } from '@/lib/media/trim'
import type { StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { prepareStickerSound } from '@/lib/sticker-sounds/make'
import { stopStickerSound } from '@/lib/sticker-sounds/play'
import { FormSheet, SheetForm, useFormSheet } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { TrimBar } from '@/ui/trim/TrimBar'
import { useTrimTexts } from '@/ui/trim/texts'
import { soundFailure } from './failures'
import css from './making.module.css'
import { LONGEST_SECONDS } from './recording'
import { useSoundSource } from './use-sound-source'

type FormProps = {
  /** The sticker has one, which can be taken away. */
  current: boolean
  /** Null takes it away. The sheet closes after it. */
  onSave: (sound: StickerSoundFile | null) => unknown
}

type Props = FormProps & { visible: boolean; onClose: () => void }

/** Records or picks a sound of a few seconds for a sticker. */
export function StickerSoundSheet({ visible, onClose, ...form }: Props) {
  const { stickerSound } = useI18n().text
  return (
    <FormSheet card visible={visible} accessibilityLabel={stickerSound.title} onClose={onClose}>
      <Form {...form} />
    </FormSheet>
  )
}

function Form({ current, onSave }: FormProps) {
  const { text } = useI18n()
  const { stickerSound } = text
  const { seconds } = useTrimTexts()
  const { busy } = useFormSheet()
  // Held here and not in Piece, which is taken off the screen while recording. Piece changes the
  // cut in this same object, so saving uses what the bar shows.
  const sound = useSoundSource()
  const { source, step, elapsed } = sound
  // While recording, the first button turns into the stop button, so it has to stay enabled then.
  // Only picking or a busy sheet disables it.
  const records = step === 'records'

  // Throws an Error with words for the person, whether preparing or storing went wrong. The work
  // comes in as a function, so that it starts only after the playing sound was stopped and its
  // failure is caught here too.
  async function save(make: () => Promise<StickerSoundFile | null>) {
    stopStickerSound()
    try {
      // Awaited although onSave may return anything: a promise that rejects would otherwise slip
      // past the catch.
      await onSave(await make())
    } catch (error) {
      throw new Error(soundFailure(error, text))
    }
  }

  // Saving needs a source and the step 'rests', which is why source can be asserted in onSave. The
  // track fills by elapsed over LONGEST_SECONDS, so half of the time gives 50%.
  return (
    <SheetForm
      title={stickerSound.title}
      saveLabel={stickerSound.save}
      canSave={source !== null && step === 'rests'}
      onSave={() => save(() => prepareStickerSound(source!.uri, sound.cut))}
      below={current && <Removal disabled={step !== 'rests'} onRemove={() => save(async () => null)} />}
    >
      <Txt variant="callout" tone="muted">
        {stickerSound.hint}
      </Txt>
      <div className={css.ways}>
        <Pressable
          className={css.way}
          data-records={records || undefined}
          disabled={busy || step === 'picks'}
          onPress={records ? sound.stop : sound.record}
        >
          <Icon name={records ? 'stop' : 'mic'} size={20} />
          {records ? `${stickerSound.stop} · ${seconds(elapsed)}` : stickerSound.record}
        </Pressable>
        <Pressable className={css.way} disabled={busy || step !== 'rests'} onPress={() => void sound.pick()}>
          {step === 'picks' ? <Spinner /> : <Icon name="folder-open-outline" size={20} />}
          {stickerSound.pick}
        </Pressable>
      </div>
      {records ? (
        <div className={css.track}>
          <i style={{ width: `${(100 * elapsed) / LONGEST_SECONDS}%` }} />
        </div>
      ) : (
        source && <Piece sound={sound} duration={source.duration} />
      )}
    </SheetForm>
  )
}

function Piece({ sound, duration }: { sound: ReturnType<typeof useSoundSource>; duration: number }) {
  const { stickerSound } = useI18n().text
  const { piece } = useTrimTexts()
  return (
    <>
      <TrimBar duration={duration} cut={sound.cut} onChange={sound.setCut} />
      <div className={css.piece}>
        <Txt variant="callout">{piece(sound.cut)}</Txt>
        <Pressable className={css.listen} hitSlop={8} onPress={() => void sound.listen()}>
          <Icon name="play" size={16} />
          {stickerSound.listen}
        </Pressable>
      </div>
      {duration > LONGEST_PIECE && (
        <Txt variant="caption" tone="muted">
          {stickerSound.trimHint}
        </Txt>
      )}
    </>
  )
}

/**
 * Runs through the sheet's finish and not through the save button, so a sound can be removed
 * without a new source being there.
 */
function Removal({ disabled, onRemove }: { disabled: boolean; onRemove: () => Promise<void> }) {
  const { stickerSound } = useI18n().text
  const { busy, finish } = useFormSheet()
  return (
    <Pressable className={css.removal} disabled={disabled || busy} onPress={() => finish(onRemove)}>
      {stickerSound.remove}
    </Pressable>
  )
}
