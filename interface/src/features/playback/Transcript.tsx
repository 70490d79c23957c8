/*
 * Offers a recording's words and their translation. `TranscriptButton` and `Transcript` may stand
 * apart, as both follow the same transcript by the message's `id`; presses go to the toggles in
 * the library, and the result returns through `useTranscript`. `Translate` appears only under a
 * finished transcript that has text.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { canDo } from '@/lib/messenger/not-ready'
import { translateTarget } from '@/lib/translate/guess'
import {
  type TranscriptTranslation,
  toggleTranscript,
  toggleTranscriptTranslation,
  useTranscript,
} from '@/lib/translate/transcripts'
import { useMessenger } from '@/providers/messenger/context'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './playback.module.css'

type Props = { id: string }

/**
 * Loading and errors always show; only a finished transcript can be folded away, by its `shown`.
 * None at all counts as not shown.
 */
const isShown = (transcript: ReturnType<typeof useTranscript>) =>
  transcript !== undefined && !(transcript.phase === 'done' && !transcript.shown)

export function TranscriptButton({ id }: Props) {
  const { chat, dbErrors } = useI18n().text
  const api = useMessenger()
  const transcript = useTranscript(id)
  // Comes after the hooks, so that their order holds if the ability changes between renders.
  if (!canDo(api, 'transcribeVoice')) return null
  const shown = isShown(transcript)
  return (
    <Pressable
      className={css.words}
      hitSlop={6}
      accessibilityLabel={shown && transcript?.phase === 'done' ? chat.transcriptHide : chat.transcribe}
      aria-busy={transcript?.phase === 'loading'}
      aria-expanded={shown}
      onPress={() => {
        haptics.select()
        void toggleTranscript(api, id, dbErrors.stt_failed)
      }}
    >
      {chat.transcriptShort}
    </Pressable>
  )
}

/** What was said, under the recording. */
export function Transcript({ id }: Props) {
  const { chat } = useI18n().text
  const transcript = useTranscript(id)
  if (!transcript || !isShown(transcript)) return null
  // Narrows to the finished phase, so text and translation stay undefined while it loads or after
  // an error.
  const done = transcript.phase === 'done' ? transcript : undefined
  const translation = done?.translation
  // The translation replaces the original only when it is finished and switched on; while it loads
  // or after it fails, the original stays readable. An empty text leads to `transcriptEmpty` and
  // the `unsaid` style.
  const words = translation?.phase === 'done' && translation.shown ? translation.text : done?.text
  return (
    <div className={`${measures.voiceTranscript} ${css.transcript}`}>
      <div className={words ? '' : css.unsaid} role="status">
        {transcript.phase === 'loading' && <Spinner size={14} />}{' '}
        {transcript.phase === 'loading'
          ? chat.transcribing
          : transcript.phase === 'error'
            ? transcript.message
            : words || chat.transcriptEmpty}
      </div>
      {done?.text && <Translate id={id} translation={translation} />}
    </div>
  )
}

type TranslateProps = Props & { translation?: TranscriptTranslation }

function Translate({ id, translation }: TranslateProps) {
  const { text, uiLanguage } = useI18n()
  const { chat, dbErrors } = text
  const api = useMessenger()
  const target = translateTarget(uiLanguage)
  // Without a target language for this interface, or without the ability, there is no button.
  if (!target || !canDo(api, 'translateMessages')) return null
  // One label for each phase, and `none` before anything was asked. An error's message becomes the
  // label itself, and the button can still be pressed. A finished translation that is hidden reads
  // like one never asked for.
  const says = {
    none: chat.translateAction,
    loading: chat.transcribing,
    error: translation?.phase === 'error' ? translation.message : '',
    done: translation?.phase === 'done' && translation.shown ? chat.showOriginal : chat.translateAction,
  }
  return (
    <Pressable
      className={css.translate}
      hitSlop={6}
      aria-busy={translation?.phase === 'loading'}
      onPress={() => void toggleTranscriptTranslation(api, id, target, dbErrors.mt_failed)}
    >
      {says[translation?.phase ?? 'none']}
    </Pressable>
  )
}
