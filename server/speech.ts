// The function `transcribe-voice`: what is said in a voice message, recognised once for all who may hear it.
import { readFile } from 'node:fs/promises'
import type { Database, Row } from './database'
import type { Disk } from './disk'
import { refused } from './refusal'
import { askService, ServiceError } from './services'
import type { Request } from './web'

type Transcript = { text: string; language: string | null }

const longestMs = 10 * 60_000
const wordFor = { busy: 'stt_busy', away: 'stt_unavailable', refused: 'stt_failed' }

/**
 * The service gets the recording and answers `{ text, language }`. Without one the transcript names the recording's
 * length.
 */
export function transcribeVoice({ as, own }: Database, disk: Disk, service: string) {
  // Recognitions under way, by message. Whoever asks meanwhile waits for the same promise, so the
  // service is asked once and only the first person spends a try.
  const running = new Map<string, Promise<Transcript>>()

  async function recognise({ mime_type, duration_ms, file }: Row): Promise<Transcript> {
    // 4600 ms are named as 5 seconds.
    if (!service) return { text: `A recording of ${Math.round(duration_ms / 1000)} seconds`, language: 'en' }
    const answer = (await askService(service, mime_type, await readFile(disk.pathOf(file)))) as Row | null
    // An answer without text counts as a refusal by the service, so nothing is kept and the person
    // hears `stt_failed`.
    if (typeof answer?.text !== 'string') throw new ServiceError('refused')
    return { text: answer.text, language: typeof answer.language === 'string' ? answer.language : null }
  }

  async function transcribe(voice: Row, person: string): Promise<Transcript> {
    // A kept transcript is looked for first: it is given whatever the recording's length and costs
    // no try.
    const known = 'select text, language from app.transcripts where message_id = $1'
    const [kept] = await own(query => query(known, [voice.id]))
    if (kept) return kept as Transcript
    if (voice.duration_ms > longestMs) throw refused('stt_too_long')
    const [tried] = await own(query => query("select app.may_try('transcripts', $1) as may", [person]))
    if (!tried!.may) throw refused('stt_limit', 429)
    const found = await recognise(voice)
    await own(query =>
      query('select app.keep_transcript($1, $2, $3)', [voice.id, found.text, found.language]),
    )
    return found
  }

  return async (request: Request, { messageId }: Row): Promise<Transcript> => {
    const person = request.person()
    // Runs as the person who asks, not as the server, so the database's own rules decide whether
    // they see the message. Other kinds of message and those to be viewed once give no row and end
    // as 404.
    const sql = `select m.id, a.mime_type, coalesce(a.duration_ms, 0) as duration_ms, a.storage_path
      from messages m join message_attachments a on a.message_id = m.id
      where m.id = app.uuid_or_null($1) and m.message_type = 'audio' and not m.view_once`
    const [voice] = await as(person, query => query(sql, [String(messageId)]))
    if (!voice) throw refused('stt_failed', 404)
    // The file's name is read with the server's own rights, and only after the person was found to
    // see the message.
    const stored = "select file from app.stored_files where bucket = 'attachments' and path = $1"
    const [found] = await own(query => query(stored, [voice.storage_path]))
    // Nothing is awaited between `get` and `set`, so two requests can't both start.
    const work = running.get(voice.id) ?? transcribe({ ...voice, ...found }, person.id)
    running.set(voice.id, work)
    try {
      return await work
    } catch (error) {
      // Only `away` becomes 503; `busy` and `refused` are 400 and differ by their word.
      if (error instanceof ServiceError) throw refused(wordFor[error.why], error.why === 'away' ? 503 : 400)
      throw error
    } finally {
      // After success the stored transcript serves later requests; after a failure the next one
      // may try again.
      running.delete(voice.id)
    }
  }
}
