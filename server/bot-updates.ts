// How bots learn what there is: they wait for it, or have it sent to an address of theirs.
import type { Database, Row } from './database'
import { type Outside, postOutside } from './outside'

type End = 'news' | 'time' | 'replaced' | 'webhook' | 'token'

/** A bot that waits with its question open. */
type Reader = { token: string; end: (why: End) => void }

const longestWait = 60

/** The parts of a text that libraries look for. */
function entitiesIn(text: string) {
  const kinds = { '/': 'bot_command', '@': 'mention' } as const
  return [...text.matchAll(/(?<![\w/@])(?:\/\w{1,32}(?:@\w{1,32})?|@\w{1,32})/g)].map(found => ({
    type: kinds[found[0][0] as keyof typeof kinds],
    offset: found.index,
    length: found[0].length,
  }))
}

export function withEntities(message: Row): Row {
  const { text, reply_to_message: parent } = message
  return {
    ...message,
    ...(text && { entities: entitiesIn(text) }),
    ...(parent && { reply_to_message: withEntities(parent) }),
  }
}

function updateOf({ content }: Row): Row {
  const { message, callback_query: press } = content
  if (message) return { ...content, message: withEntities(message) }
  return press?.message
    ? { ...content, callback_query: { ...press, message: withEntities(press.message) } }
    : content
}

/** `obey` carries out what a program has put into its answer to an update. */
export function botUpdates(
  { forBots: own }: Database,
  outside: Outside,
  obey: (bot: string, call: unknown) => Promise<void>,
) {
  const readers = new Map<string, Reader>()
  const sending = new Map<string, Promise<void>>()
  const end = new AbortController()
  let looking = false
  let again = false

  /**
   * Confirms all before `offset`; a negative one leaves that many of the newest. One that no update has led to is from
   * before a backup was put back, and confirms nothing.
   */
  const read = (bot: string, offset: number, limit: number): Promise<Row[]> =>
    own(async query => {
      if (offset > 0)
        await query(
          `delete from app.bot_updates where bot_id = $1 and n < $2
            and $2 <= (select last_update + 1 from app.bots where id = $1)`,
          [bot, offset],
        )
      if (offset < 0)
        await query(
          `delete from app.bot_updates where bot_id = $1 and n <= (
            select n from app.bot_updates where bot_id = $1 order by n desc offset $2 limit 1)`,
          [bot, -offset],
        )
      const sql = 'select content from app.bot_updates where bot_id = $1 order by n limit $2'
      return (await query(sql, [bot, limit])).map(updateOf)
    })

  /** Until there is something, without a connection to the database meanwhile. */
  async function next(
    bot: string,
    token: string,
    offset: number,
    limit: number,
    seconds: number,
    gone: AbortSignal,
  ) {
    readers.get(bot)?.end('replaced')
    let reader: Reader | undefined
    const ended = new Promise<End>(end => {
      reader = { token, end }
      readers.set(bot, reader)
    })
    const leave = () => reader?.end('time')
    const timer = setTimeout(leave, seconds * 1000)
    gone.addEventListener('abort', leave)
    try {
      const known = await read(bot, offset, limit)
      if (known.length || !seconds) return known
      const why = await ended
      if (why === 'replaced' || why === 'webhook' || why === 'token') return why
      // What nobody hears of stays unread.
      return gone.aborted ? [] : await read(bot, Math.max(offset, 0), limit)
    } finally {
      clearTimeout(timer)
      gone.removeEventListener('abort', leave)
      if (readers.get(bot) === reader) readers.delete(bot)
    }
  }

  async function look() {
    if (!readers.size) return
    const sql = `select b.id, token_hash, webhook_url, exists (select from app.bot_updates where bot_id = b.id) as news
      from app.bots b where id = any ($1) and app.runs(b)`
    const asked = new Map(readers)
    const found = await own(query => query(sql, [[...asked.keys()]]))
    const bots = new Map(found.map(row => [row.id, row]))
    for (const [id, reader] of asked) {
      const bot = bots.get(id)
      if (bot?.token_hash !== reader.token) reader.end('token')
      else if (bot.webhook_url) reader.end('webhook')
      else if (bot.news) reader.end('news')
    }
  }

  /** One update at a time; after a failure it rests for longer and longer. */
  async function send(id: string) {
    while (!end.signal.aborted) {
      // Asked anew each time: the bot may be shut out meanwhile, or have its news sent elsewhere.
      const [next] = await own(query =>
        query(
          `select webhook_url as url, webhook_secret as secret, content
          from app.bots b join app.bot_updates on bot_id = b.id
          where b.id = $1 and webhook_url is not null and webhook_due <= app.now() and app.runs(b) order by n limit 1`,
          [id],
        ),
      )
      if (!next) return
      const { url, secret, content } = next
      const headers: Record<string, string> = secret ? { 'x-telegram-bot-api-secret-token': secret } : {}
      let call: Promise<unknown> | undefined
      const problem = await postOutside(url, updateOf(next), headers, outside, end.signal).then(
        ({ status, json }) => {
          call = json
          return json ? null : `Wrong response from the webhook: ${status}`
        },
        error => String(error.message ?? error),
      )
      // It goes out again at the next start.
      if (problem && end.signal.aborted) return
      await own(async query => {
        if (!problem)
          await query('delete from app.bot_updates where bot_id = $1 and n = $2', [id, content.update_id])
        await query(
          `update app.bots set webhook_tries = case when $3::text is null then 0 else webhook_tries + 1 end,
            webhook_due = case when $3 is null then app.now() else app.now() + least($4, 2 ^ least(webhook_tries, 6)) * interval '1 s' end,
            webhook_error = coalesce($3, webhook_error),
            webhook_error_at = case when $3 is null then webhook_error_at else app.now() end
          where id = $1 and webhook_url = $2`,
          [id, url, problem, longestWait],
        )
      })
      // Only now, so that it is carried out once.
      if (call) await obey(id, await call)
    }
  }

  async function sendDue() {
    const sql = `select id from app.bots b
      where webhook_url is not null and webhook_due <= app.now() and app.runs(b)
        and exists (select from app.bot_updates where bot_id = b.id)`
    for (const { id } of await own(query => query(sql))) {
      if (sending.has(id)) continue
      const sent = send(id)
        .catch(error => console.error('A bot was not told:', error))
        .finally(() => sending.delete(id))
      sending.set(id, sent)
    }
  }

  /** Something may have changed: those who wait are looked after, once at a time. */
  async function wake() {
    again = true
    if (looking || !readers.size) return
    looking = true
    while (again) {
      again = false
      await look().catch(error => console.error('Bots wait on:', error))
    }
    looking = false
  }

  return {
    next,
    wake,
    /** Each second. */
    async tick() {
      void wake()
      await sendDue()
    },
    async close() {
      end.abort()
      for (const reader of readers.values()) reader.end('time')
      await Promise.all(sending.values())
    },
  }
}
