export type Transcript = { text: string; language: string | null }

export interface TranscriptsApi {
  /** Fails with "stt_limit", "stt_busy", "stt_too_long", "stt_unavailable" or "stt_failed". */
  transcribeVoice: (messageId: string) => Promise<Transcript>
}
