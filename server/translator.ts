// Translates what people ask for, and by itself what is written in channels and in groups that want it.
import { guessLanguage, hasWords, translateTarget } from '../interface/src/lib/translate/guess'
import type { Database, Row } from './database'
import type { Job } from './jobs'
import { refused } from './refusal'
import { askService, ServiceError } from './services'
import type { Request } from './web'

type Translation = { text: string; source: string } | { same: true; source: string }
export type Translate = (text: string, language: string, stopping?: AbortSignal) => Promise<Translation>

const longest = 4000
const atOnce = 20
const restMs = 30_000
/** Those in which the interface has content of its own. */
const contentLanguages = ['ru', 'en', 'kk']

/**
 * The service gets `{ text, language }` and answers `{ text, source }`. Without one the words stay, behind the wanted
 * language in brackets, so that one sees what is a translation.
 */
export const translator =
  (service: string): Translate =>
  async (text, language, stopping) => {
    const guess = guessLanguage(text) ?? ''
    if (guess === language) return { same: true, source: guess }
    if (!service) return { text: `[${language}] ${text}`, source: guess }
    const answer = (await askService(
      service,
      'application/json',
      JSON.stringify({ text, language }),
      stopping,
    )) as Row | null
    if (typeof answer?.text !== 'string') throw new ServiceError('refused')
    const source = String(answer.source ?? guess)
    return source === language ? { same: true, source } : { text: answer.text, source }
  }

const tables: Record<string, string> = { message: 'messages', comment: 'post_comments' }
const wordFor = { busy: 'mt_busy', away: 'mt_unavailable', refused: 'mt_failed' }

/** The function `translate-message`. */
export const translateMessages =
  ({ as, own }: Database, translate: Translate) =>
  async (request: Request, { kind, ids, language }: Row) => {
    const person = request.person()
    const table = Object.hasOwn(tables, kind) && tables[kind]
    if (!table || !Array.isArray(ids) || ids.length > atOnce || typeof language !== 'string')
      throw refused('bad_request')
    if (!translateTarget(language)) throw refused('mt_unsupported')
    const sql = `select id, body from ${table}
      where id = any (array(select app.uuid_or_null(id) from unnest($1::text[]) id))`
    const readable = await as(person, query => query(sql, [ids.map(String)]))
    const spoken = await own(query =>
      query('select message_id as id, text from app.transcripts where message_id = any ($1)', [
        readable.map(({ id }) => id),
      ]),
    )
    const said = new Map<string, string>(spoken.map(({ id, text }) => [id, text]))
    const texts = new Map<string, string>(readable.map(({ id, body }) => [id, body || (said.get(id) ?? '')]))

    async function answer(id: string) {
      const text = texts.get(id)
      if (text === undefined) return { error: 'not_found' }
      if (!hasWords(text)) return { error: 'mt_no_text' }
      if (text.length > longest) return { error: 'mt_too_long' }
      const take = "select app.may_try('translations', $1) as may"
      if (guessLanguage(text) !== language && !(await own(query => query(take, [person.id])))[0]!.may)
        return { error: 'mt_limit' }
      return translate(text, language).catch(error => {
        if (error instanceof ServiceError) return { error: wordFor[error.why] }
        throw error
      })
    }
    const items = await Promise.all(ids.map(async id => [id, await answer(String(id))]))
    return { items: Object.fromEntries(items) }
  }

/**
 * Translates new texts. One that the service can't take waits behind the others, and once it takes two in a row no
 * more, it has a rest.
 */
export function translateNew({ own }: Database, translate: Translate): Job {
  let restsUntil = 0

  async function translateOne({ id, body, due, language: usual }: Row, stopping: AbortSignal) {
    const texts: Record<string, string> = {}
    // A short text may not tell its language; then it is that of its channel.
    const written = guessLanguage(body) ?? usual
    for (const language of hasWords(body) && body.length <= longest ? contentLanguages : []) {
      if (language === written) continue
      const found = await translate(body, language, stopping).catch(error => {
        if (error instanceof ServiceError && error.why === 'refused') return null
        throw error
      })
      if (found && 'text' in found) texts[language] = found.text
    }
    const keep = 'select app.keep_translations($1, $2, $3, $4)'
    await own(query => query(keep, [id, body, due, JSON.stringify(texts)]))
  }

  return async stopping => {
    if (Date.now() < restsUntil) return
    let failures = 0
    for (const message of await own(query => query('select * from app.due_translations()'))) {
      try {
        await translateOne(message, stopping)
        failures = 0
      } catch (error) {
        if (stopping.aborted) return
        if (!(error instanceof ServiceError)) throw error
        const putOff = 'select app.put_off_translation($1, $2)'
        await own(query => query(putOff, [message.id, message.due]))
        if (++failures < 2) continue
        restsUntil = Date.now() + restMs
        throw error
      }
    }
  }
}
