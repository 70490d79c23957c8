/*
 * Has the backend write out a voice message, and returns the text with its language or throws.
 */
import type { TranscriptsApi } from '@/lib/messenger/areas/transcripts'
import { asText, isPlain } from '@/lib/messenger/untrusted'
import { functionSaid, lostBefore } from './core/functions'
import type { Remote } from './core/remote'

const KNOWN = ['stt_limit', 'stt_busy', 'stt_too_long', 'stt_unavailable', 'stt_failed']

export function transcripts({ db }: Remote) {
  const ask = (messageId: string) => db.functions.invoke<unknown>('transcribe-voice', { body: { messageId } })
  return {
    async transcribeVoice(messageId) {
      let answer = await ask(messageId)
      // A request that was lost is sent once more; a second loss counts as the result.
      if (lostBefore(answer.error)) answer = await ask(messageId)
      const { data, error } = answer
      if (!error && isPlain(data) && typeof data.text === 'string')
        return { text: data.text, language: asText(data.language) || null }
      const code = (isPlain(data) && asText(data.code)) || (await functionSaid(error)).code
      if (KNOWN.includes(code)) throw new Error(code)
      // An error without a code is thrown as it came. An unknown code, or an answer with neither
      // text nor error, becomes 'stt_failed'.
      throw error && !code ? error : new Error('stt_failed')
    },
  } satisfies TranscriptsApi
}
