// What the programs of bots call, by the address `/botapi/bot<token>/<method>`.
import { createHash } from 'node:crypto'
import { parseMenuApp } from '../interface/src/lib/messenger/bot-answers'
import { parseReplyMarkup } from '../interface/src/lib/messenger/reply-markup'
import { isPlain } from '../interface/src/lib/messenger/untrusted'
import { ownMarks } from './bot-marks'
import { botUpdates, withEntities } from './bot-updates'
import type { Database, Bot as Known, Person, Query, Row } from './database'
import { lostAnswers } from './lost-answers'
import type { Outside } from './outside'
import { isSqlError, Refusal, refused, type SqlError } from './refusal'
import { inTurn } from './turns'
import type { Answer, Request } from './web'

/**
 * A failure with the HTTP status it is answered with. What is in `more` is spread into the top
 * level of the JSON reply, beside `error_code` and `description`. `wrongOf` turns other errors
 * into this one, so the reply is made in a single place.
 */
class Wrong extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly more?: Row,
  ) {
    super(message)
  }
}

const bad = (what: string) => new Wrong(400, `Bad Request: ${what}`)

/**
 * Needed twice: for a webhook that is there when the call comes, and for one that is set while the
 * bot waits.
 */
const hookIsSet = () => new Wrong(409, "Conflict: can't use getUpdates method while webhook is active")

/**
 * The first four limits count characters of a string, the markup and the answer as written out in
 * JSON. Only `mostBytes` counts bytes, those of a request's body.
 */
const longestMarkup = 16_384
const longestAnswer = 262_144
const longestMessage = 8000
const longestAddress = 2000
const mostBytes = 1024 * 1024

/**
 * The size is taken from the parsed value written out again, so white space in the request doesn't
 * count.
 */
function markupOf(given: unknown) {
  const parsed = parseReplyMarkup(given)
  if (parsed && JSON.stringify(parsed).length > longestMarkup) throw bad('reply_markup is too long')
  return parsed
}

/** Measured before anything reads it sign by sign: a bot may send megabytes. */
function marked(words: string, mode: unknown): string {
  // Blanks at both ends don't count, though they are passed on: 8000 letters and ten trailing
  // spaces get through, 8001 letters don't.
  if (words.trim().length > longestMessage) throw bad('body_too_long')
  return ownMarks(words, mode)
}

/** Arguments come as JSON, or as texts that hold it. */
function argumentsOf(given: Row) {
  // An empty text counts as not given, since a form or an address can't say null. Zero and false
  // do count as given.
  const has = (name: string) => given[name] !== undefined && given[name] !== null && given[name] !== ''
  function json(name: string): unknown {
    const value = given[name]
    // What came in a JSON body is parsed already and goes through as it is, `undefined` included;
    // callers check the shape.
    if (typeof value !== 'string') return value
    try {
      return JSON.parse(value)
    } catch {
      throw bad(`can't parse ${name}`)
    }
  }
  function text(name: string): string {
    // Only the type is looked at: an empty text passes, while a number from a JSON body is
    // refused.
    if (typeof given[name] !== 'string') throw bad(`${name} is missing`)
    return given[name]
  }
  const words = () => marked(text('text'), given.parse_mode)
  function number(name: string, otherwise?: number): number {
    // `Number` makes 0 of null and of an empty text, so `has` decides first whether there is a
    // value. With a default of 100, an empty text gives 100, "12" gives 12, and "1.5" is refused.
    if (!has(name) && otherwise !== undefined) return otherwise
    const value = Number(given[name])
    if (!has(name) || !Number.isSafeInteger(value)) throw bad(`${name} is not a whole number`)
    return value
  }
  /** A number, or "@" and the handle of a public place. */
  function chat(): string {
    const { chat_id } = given
    return typeof chat_id === 'string' && chat_id.startsWith('@') ? chat_id : String(number('chat_id'))
  }
  function markup() {
    // The database gets JSON as text. Null stands for no markup.
    if (!has('reply_markup')) return null
    const parsed = markupOf(json('reply_markup'))
    return parsed && JSON.stringify(parsed)
  }
  // A missing flag becomes the text "undefined" and so false. "True" and true both count, "1"
  // doesn't.
  const flag = (name: string) => String(given[name]).toLowerCase() === 'true'
  return { has, json, text, words, number, chat, markup, flag }
}

type Arguments = ReturnType<typeof argumentsOf>
type Bot = Known & { token_hash: string; webhook_url: string | null }
/**
 * `query` belongs to the transaction that `run` opens for this call. What is returned becomes
 * `result` in the reply, and a throw becomes an error through `wrongOf`.
 */
type Method = (query: Query, given: Arguments, bot: Bot) => Promise<unknown>

/**
 * Takes the column `answer` of the first row, so the SQL has to name it so. Without a row it gives
 * undefined.
 */
const one = async (query: Query, sql: string, values: unknown[]) => (await query(sql, values))[0]?.answer

/**
 * The column's name goes into the SQL as it stands, so it must be a constant of the code, never
 * something from a request. Null is stored as an SQL null, not as the JSON word.
 */
const patch = (query: Query, bot: Bot, column: string, value: unknown) =>
  query(`update app.bots set ${column} = $2 where id = $1`, [
    bot.id,
    value === null ? null : JSON.stringify(value),
  ])

/** A result as the bot made it; under what a person sends there may be buttons, but no keyboard. */
async function resultsOf(given: Arguments) {
  const results = given.json('results')
  if (!Array.isArray(results) || results.length > 50 || !results.every(isPlain)) throw bad('results')
  const made: Row[] = []
  for (const result of results) {
    // A result without markup parses to nothing, hence the empty object. From other markup only
    // the inline buttons are taken over.
    const { inline_keyboard } = markupOf(result.reply_markup) ?? {}
    const content = result.input_message_content
    if (isPlain(content) && typeof content.message_text === 'string') {
      // Fifty long ones take a while: others are answered in between.
      await new Promise(setImmediate)
      content.message_text = marked(content.message_text, content.parse_mode)
    }
    made.push({ ...result, reply_markup: inline_keyboard ? { inline_keyboard } : null })
  }
  return made
}

/**
 * `name` is the argument that holds the query's id, `kind` the sort of query it has to belong to.
 * The length is measured on the whole answer, after marks were put in. A falsy reply from the
 * database means that it took no answer.
 */
async function answerQuestion(query: Query, name: string, kind: string, given: Arguments, answer: Row) {
  const text = JSON.stringify(answer)
  if (text.length > longestAnswer) throw bad('the answer is too long')
  const sql = 'select app.bot_answer($1, $2, $3) as answer'
  if (!(await one(query, sql, [given.text(name), kind, text])))
    throw bad('query is too old or query ID is invalid')
  return true
}

/** The message that is answered: older programs name it in another way. */
function answeredIn(given: Arguments): number | null {
  // The newer argument wins if both are there. Its inside is read by `argumentsOf` again, so
  // `message_id` may be a number or a text there too; without one the call is refused, not sent as
  // a plain message.
  if (!given.has('reply_parameters'))
    return given.has('reply_to_message_id') ? given.number('reply_to_message_id') : null
  const reply = given.json('reply_parameters')
  if (!isPlain(reply)) throw bad('reply_parameters')
  return argumentsOf(reply).number('message_id')
}

/** Whom commands are for, where that isn't everybody. */
const ofSome = new Set(['chat', 'chat_member', 'chat_administrators', 'all_chat_administrators'])

/** Each in a transaction of its own, in the bot's name. */
export const methods: Record<string, Method> = {
  getMe: (query, _, bot) => one(query, 'select app.bot_person($1) as answer', [bot.id]),

  async sendMessage(query, given) {
    const thread = given.has('message_thread_id') ? given.number('message_thread_id') : null
    const values = [given.chat(), given.words(), given.markup(), answeredIn(given), thread]
    return withEntities(await one(query, 'select app.bot_send($1, $2, $3, $4, $5) as answer', values))
  },
  async editMessageText(query, given) {
    const values = [given.chat(), given.number('message_id'), given.words(), given.markup()]
    return withEntities(await one(query, 'select app.bot_edit($1, $2, $3, $4) as answer', values))
  },
  // Shares `app.bot_edit` with the method above, with null in the place of the text.
  async editMessageReplyMarkup(query, given) {
    const values = [given.chat(), given.number('message_id'), given.markup()]
    return withEntities(await one(query, 'select app.bot_edit($1, $2, null, $3) as answer', values))
  },
  // What the select gives isn't looked at: a deletion fails only by an error from the database.
  async deleteMessage(query, given) {
    await query('select app.bot_delete($1, $2)', [given.chat(), given.number('message_id')])
    return true
  },

  // A text that is too long is cut to 200 characters, not refused, so the person still gets an
  // answer.
  answerCallbackQuery: (query, given) =>
    answerQuestion(query, 'callback_query_id', 'callback_query', given, {
      text: given.has('text') ? given.text('text').slice(0, 200) : null,
      show_alert: given.flag('show_alert'),
      url: given.has('url') ? given.text('url') : null,
    }),
  answerInlineQuery: async (query, given) =>
    answerQuestion(query, 'inline_query_id', 'inline_query', given, {
      results: await resultsOf(given),
      next_offset: given.has('next_offset') ? given.text('next_offset').slice(0, 64) : null,
      button: given.has('button') ? given.json('button') : null,
    }),

  // All people see the same ones, so those for one chat or language don't take their place.
  async setMyCommands(query, given, bot) {
    // A narrower scope is acknowledged but nothing is stored, so a program that sets several lists
    // in a row doesn't stop at an error.
    const scope = given.has('scope') ? given.json('scope') : null
    if (isPlain(scope) && ofSome.has(String(scope.type))) return true
    // With a `language_code` the list is stored only while there is none. If the general list came
    // first, one for "de" changes nothing; if "de" came first, the general one replaces it.
    const sql = `update app.bots set commands = app.good_commands($2)
      where id = $1 and (not $3 or commands = '[]')`
    await query(sql, [bot.id, JSON.stringify(given.json('commands')), given.has('language_code')])
    return true
  },
  getMyCommands: (query, _, bot) =>
    one(query, 'select commands as answer from app.bots where id = $1', [bot.id]),
  async setChatMenuButton(query, given, bot) {
    // A button for a single chat is acknowledged without a change, as the column holds one for
    // all.
    if (given.has('chat_id')) return true
    const button = given.has('menu_button') ? given.json('menu_button') : null
    const app = parseMenuApp(button)
    if (isPlain(button) && button.type === 'web_app' && !(app && app.url.length <= longestAddress))
      throw bad('menu_button')
    // Rebuilt from the parsed fields, so nothing else that the program sent is stored. If
    // `parseMenuApp` gave null, the column is cleared.
    await patch(
      query,
      bot,
      'menu_button',
      app && { type: 'web_app', text: app.text, web_app: { url: app.url } },
    )
    return true
  },

  async setWebhook(query, given, bot) {
    // A missing or empty address gives null, which ends the webhook and lets `getUpdates` work
    // again.
    const url = given.has('url') ? given.text('url') : null
    if (url && !(url.length <= longestAddress && URL.canParse(url) && new URL(url).protocol === 'https:'))
      throw bad('an HTTPS URL must be provided for webhook')
    const secret = given.has('secret_token') ? given.text('secret_token') : null
    if (secret && !/^[\w-]{1,256}$/.test(secret)) throw bad('secret_token')
    // Tries and errors belong to the former address. With them reset and the due time set to now,
    // the new one needn't sit out the old one's rest.
    const sql = `update app.bots set webhook_url = $2, webhook_secret = $3, webhook_tries = 0, webhook_due = app.now(),
      webhook_error = null, webhook_error_at = null where id = $1`
    await query(sql, [bot.id, url, secret])
    if (given.flag('drop_pending_updates'))
      await query('delete from app.bot_updates where bot_id = $1', [bot.id])
    return true
  },
  // The same as setting no address: `has` denies `url` even if the program sent one. `flag` still
  // reads the original arguments, so `drop_pending_updates` works here too.
  deleteWebhook: (query, given, bot) =>
    methods.setWebhook!(query, { ...given, has: name => name !== 'url' && given.has(name) }, bot),
  // Nulls are stripped, so the error fields are absent until there was an error. `url` is made an
  // empty text first, which keeps it in the reply.
  getWebhookInfo: (query, _, bot) =>
    one(
      query,
      `select jsonb_strip_nulls(jsonb_build_object('url', coalesce(webhook_url, ''), 'has_custom_certificate', false,
        'last_error_message', webhook_error,
        'last_error_date', floor(extract(epoch from webhook_error_at))::bigint,
        'pending_update_count', (select count(*) from app.bot_updates where bot_id = b.id))) as answer
      from app.bots b where id = $1`,
      [bot.id],
    ),
}

/** Those that change nothing that anybody hears of. */
const quiet = new Set(['getMe', 'getMyCommands', 'getWebhookInfo', 'setWebhook', 'deleteWebhook'])

/**
 * Messages the database raises with code P0001 that are answered with 403. Other messages with
 * that code become 400.
 */
const forbidden = [
  'BT013',
  'no_access',
  'cannot_post',
  'not_member',
  'banned_here',
  'not_admin',
  'topic_closed',
]

/** It was ended, or what it needed was held by others all the time. */
const outOfTime = ['57014', '55P03', '40P01']

/**
 * The order matters: the forbidden messages have to be picked out before the general case for
 * P0001. An error that isn't from SQL gets an empty code and falls through to 500.
 */
function wrongOf(error: unknown): Wrong {
  if (error instanceof Wrong) return error
  if (error instanceof Refusal) return new Wrong(error.status, error.message)
  const { code = '', message } = isSqlError(error) ? error : ({} as Partial<SqlError>)
  if (code === 'VE030' || outOfTime.includes(code))
    return new Wrong(429, 'Too Many Requests: retry after 1', { parameters: { retry_after: 1 } })
  if (code === 'P0001' && forbidden.includes(message!)) return new Wrong(403, `Forbidden: ${message}`)
  // 22: a value that can't be stored.
  if (code === 'P0001' || code.startsWith('22')) return bad(message!)
  // Only unforeseen errors get here. The details go to the log, and the program hears just the
  // general words.
  console.error('A bot was not answered:', error)
  return new Wrong(500, 'Internal Server Error')
}

/**
 * Arguments in the body win over those of the same name in the address. An empty body leaves the
 * address alone to count.
 */
async function given({ query, headers, bytes }: Request): Promise<Row> {
  const asked = Object.fromEntries(query)
  const type = headers['content-type'] ?? ''
  try {
    const body = await bytes(mostBytes)
    if (!body.length) return asked
    if (type.startsWith('application/json')) return { ...asked, ...JSON.parse(body.toString()) }
    // `Response` does the parsing of both form types, urlencoded and multipart. It throws at
    // another content type, which becomes a 400 below.
    const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData()
    return { ...asked, ...Object.fromEntries(form) }
  } catch {
    throw bad("can't parse the arguments")
  }
}

/** `changed`: others have to hear of what a bot did. */
export function botService(database: Database, outside: Outside, changed: () => void) {
  const updates = botUpdates(database, outside, obey)
  // Of one owner's bots: what they ask is held in memory until it is answered.
  const inHand = inTurn(20, false)

  async function getUpdates(bot: Bot, asked: Arguments, gone: AbortSignal) {
    // Checked before the wait, as the row was just read. A webhook set later ends the wait with
    // "webhook", handled below.
    if (bot.webhook_url) throw hookIsSet()
    // Values out of range are pulled in, not refused: a limit of 500 becomes 100, and a timeout of
    // 90 becomes 50 seconds.
    const limit = Math.min(Math.max(asked.number('limit', 100), 1), 100)
    const seconds = Math.min(Math.max(asked.number('timeout', 0), 0), 50)
    const found = await updates.next(bot.id, bot.token_hash, asked.number('offset', 0), limit, seconds, gone)
    if (found === 'webhook') throw hookIsSet()
    if (found === 'replaced') throw new Wrong(409, 'Conflict: terminated by other getUpdates request')
    if (found === 'token') throw new Wrong(401, 'Unauthorized')
    return found
  }

  // Gives undefined for a bot that is unknown or that `app.runs` turns down. Programs are found by
  // the hash of their token, `obey` by the id.
  async function botBy(column: 'id' | 'token_hash', value: string) {
    const sql = `select id, owner_id, token_hash, webhook_url from app.bots b where ${column} = $1 and app.runs(b)`
    return (await database.forBots(query => query<Bot>(sql, [value])))[0]
  }

  async function run(bot: Bot, name: string, read: () => Promise<Arguments>) {
    // The body is read inside the turn, since it takes up memory from then on.
    const result = await inHand(bot.owner_id, async () => {
      const asked = await read()
      return database.asBot(bot, query => methods[name]!(query, asked, bot))
    })
    // Comes after the transaction is over, so that others find what was changed. A failed call
    // throws before this and wakes nobody.
    if (!quiet.has(name)) changed()
    return result
  }

  /** A call that a program puts into its answer to an update. It never hears how that went. */
  async function obey(id: string, call: unknown) {
    // `hasOwn` keeps out inherited names such as "constructor". `getUpdates` isn't in `methods`,
    // so an answer can't ask for it.
    if (!isPlain(call) || typeof call.method !== 'string' || !Object.hasOwn(methods, call.method)) return
    const bot = await botBy('id', id)
    // `wrongOf` serves here to log unforeseen errors; its result is dropped, and the sending of
    // updates goes on.
    if (bot) await run(bot, call.method, async () => argumentsOf(call)).catch(wrongOf)
  }

  async function answer(path: string, request: Request): Promise<unknown> {
    // "abc/getMe" gives the token "abc" and the name "getMe".
    const [, token = '', name = ''] = /^([^/]*)\/(\w+)$/.exec(path) ?? []
    const bot = await botBy('token_hash', createHash('sha256').update(token).digest('hex'))
    if (!bot) throw new Wrong(401, 'Unauthorized')
    const read = async () => argumentsOf(await given(request))
    // The turn covers only the reading of the arguments. If it lasted through the wait, bots that
    // wait up to 50 seconds would use up their owner's turns.
    if (name === 'getUpdates') return getUpdates(bot, await inHand(bot.owner_id, read), request.gone)
    if (!Object.hasOwn(methods, name)) throw new Wrong(404, 'Not Found: method not found')
    return run(bot, name, read)
  }

  return {
    wake: updates.wake,
    tick: updates.tick,
    close: updates.close,
    // Both outcomes become an answer, so a failed call doesn't reject here.
    answer: (path: string, request: Request): Promise<Answer> =>
      answer(path, request).then(
        result => ({ status: 200, json: { ok: true, result }, quiet: true }),
        error => {
          const { status, message, more } = wrongOf(error)
          return {
            status,
            json: { ok: false, error_code: status, description: message, ...more },
            quiet: true,
          }
        },
      ),
  }
}

/** The function `create-bot`. */
export function createBot({ as }: Database) {
  // Only the first answer has the token.
  const once = lostAnswers<Row>()

  async function make(person: Person, name: string, handle: string) {
    try {
      return await as(person, async query => {
        // In their name, but with the server's rights: nobody makes accounts by themselves.
        await query("select set_config('role', 'none', true)")
        return (await query('select * from app.create_bot($1, $2)', [name, handle]))[0]!
      })
    } catch (error) {
      // P0001 marks a refusal by the database's own functions, whose message is passed on. Other
      // errors stay as they are.
      if (isSqlError(error) && error.code === 'P0001') throw refused(error.message)
      throw error
    }
  }
  return async (request: Request, { name, handle }: Row) => {
    const asked = [request.person(), String(name ?? ''), String(handle ?? '')] as const
    // The key is a JSON array, so its parts can't run together: "ab" with "c" and "a" with "bc"
    // give different keys.
    return once(JSON.stringify(asked), request, () => make(...asked))
  }
}
