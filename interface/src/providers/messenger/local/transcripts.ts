/*
 * Answers each request, after a short pause, with the same Russian sample text, whatever the voice
 * message says.
 */
import type { TranscriptsApi } from '@/lib/messenger/areas/transcripts'
import { pause } from '@/lib/timers'

export const transcripts = () =>
  ({
    async transcribeVoice() {
      await pause(900)
      return {
        text: 'Это пример расшифровки. Когда есть связь с сервером, здесь стоят слова из голосового сообщения.',
        language: 'ru',
      }
    },
  }) satisfies TranscriptsApi
