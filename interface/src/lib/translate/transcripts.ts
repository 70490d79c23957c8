/*
 * Keeps the words of voice messages and their translations in one store, by message id. The first
 * toggle asks the server, later ones show or hide what came, and after an error the next toggle
 * asks again. A translation lives inside a finished transcript, so it can't be asked for before
 * the words are there.
 */
import { errorText } from '@/lib/errors/errors'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { createStore, useStore } from '@/lib/store'

type Loading = { phase: 'loading' }
type Failed = { phase: 'error'; message: string }
export type TranscriptTranslation = Loading | Failed | { phase: 'done'; text: string; shown: boolean }
type Done = { phase: 'done'; text: string; shown: boolean; translation?: TranscriptTranslation }

export type Transcript = Loading | Failed | Done

const transcripts = createStore<ReadonlyMap<string, Transcript>>(new Map())

/**
 * Copies the map, so that one already handed to a reader doesn't change under it.
 */
const put = (messageId: string, transcript: Transcript) =>
  transcripts.set(new Map(transcripts.get()).set(messageId, transcript))

export const useTranscript = (messageId?: string) =>
  useStore(transcripts, all => (messageId ? all.get(messageId) : undefined))

/** Asks for a voice message's words; once they are there, shows or hides them. */
export async function toggleTranscript(api: MessengerApi, messageId: string, fallback: string) {
  const known = transcripts.get().get(messageId)
  if (known?.phase === 'loading') return
  if (known?.phase === 'done') return put(messageId, { ...known, shown: !known.shown })

  // This very object marks the request: if the entry was dropped or asked for anew, the comparison
  // below fails and the late answer is discarded.
  const loading: Transcript = { phase: 'loading' }
  put(messageId, loading)
  const answer: Transcript = await api.transcribeVoice(messageId).then(
    ({ text }) => ({ phase: 'done', text: text.trim(), shown: true }),
    error => ({ phase: 'error', message: errorText(error, fallback) }),
  )
  // Forgotten meanwhile, with the account it was asked for.
  if (transcripts.get().get(messageId) === loading) put(messageId, answer)
}

export async function toggleTranscriptTranslation(
  api: MessengerApi,
  messageId: string,
  language: string,
  failed: string,
) {
  const transcript = transcripts.get().get(messageId)
  if (transcript?.phase !== 'done') return
  const { translation, text } = transcript
  if (translation?.phase === 'loading') return

  // Reads the entry again, because the transcript may have been hidden or forgotten during the
  // wait; writing back the earlier copy would undo that.
  const show = (next: TranscriptTranslation) => {
    const now = transcripts.get().get(messageId)
    if (now?.phase === 'done') put(messageId, { ...now, translation: next })
  }
  if (translation?.phase === 'done') return show({ ...translation, shown: !translation.shown })

  show({ phase: 'loading' })
  // An id absent from the answer counts as an error; an entry with neither `error` nor `text`
  // shows the transcript's own words as the translation.
  show(
    await api.translateMessages('message', [messageId], language).then(
      ({ [messageId]: answer = { error: '' } }): TranscriptTranslation =>
        'error' in answer
          ? { phase: 'error', message: failed }
          : { phase: 'done', text: 'text' in answer ? answer.text : text, shown: true },
      error => ({ phase: 'error', message: errorText(error, failed) }),
    ),
  )
}

export const forgetTranscripts = () => transcripts.set(new Map())
onAccountLeft(forgetTranscripts)
