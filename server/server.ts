// The gateway: one address for tables, functions, accounts, buckets, live channels and the file service.
import { randomBytes } from 'node:crypto'
import { accounts } from './accounts'
import { botService, createBot } from './bot-service'
import { callToken, checkPass } from './calls/pass'
import { openRelay } from './calls/relay'
import { readCatalog } from './catalog'
import { databaseClock } from './clock'
import type { Copy } from './cluster'
import { type Database, openDatabase, type Row } from './database'
import { disk } from './disk'
import { type Fault, faults } from './faults'
import { files } from './files'
import { functions } from './functions'
import { judgeDurak } from './games'
import { listen } from './http'
import { startJobs } from './jobs'
import { linkPreview } from './link-previews'
import { live } from './live'
import { lostAnswers } from './lost-answers'
import { mirror } from './mirror'
import { gif, gifs, page, tile } from './page'
import { isSqlError, Refusal, refuse, sqlRefusal } from './refusal'
import { signIn } from './sign-in'
import { transcribeVoice } from './speech'
import { stickerTools } from './sticker-tools/tools'
import { storage } from './storage'
import { askTable, callRoutine } from './tables'
import { tokensOf } from './tokens'
import { translateMessages, translateNew, translator } from './translator'
import { inTurn, paced } from './turns'
import type { Answer, Request } from './web'

export type Settings = {
  /** Where the server answers; known once it listens. */
  url: string
  /** Other addresses that serve the interface: passkeys work there too. */
  pages: readonly string[]
  accountsDomain: string
  /** The life of an access token and of a link to a file. */
  tokenSeconds: number
  linkSeconds: number
  /** The program that looks for viruses in uploads; without one only the scanners' own test file counts. */
  scanner: string
  /** Nobody reviews what is asked for, such as a place in the feed: it is granted once its conditions are met. */
  grants: boolean
  /** The address of the service that knows outside channels; without one none is copied. */
  mirror: string
  /** The addresses of services that translate texts and recognise speech; without them the server makes something up. */
  translator: string
  speech: string
  /** Bots may have their news sent to the server's own network, and with certificates of its own. */
  innerWebhooks: boolean
  /** Hosts of the server's own network whose pages links may show all the same. */
  innerPages: readonly string[]
  /** All requests come through a proxy, which tells where from in `X-Forwarded-For`. */
  proxied: boolean
}

export type ServerOptions = Partial<Omit<Settings, 'url'>> & {
  port?: number
  /** Lets whoever reaches the server move its clock and break it, under `/test/`. */
  control?: boolean
}

/** Public by nature: it only tells the gateway's callers from strays. */
export const publicKey = 'velmo-local-public-key'

/** Whose rows a change waits for, as far as its arguments tell. */
function placeOf(body: unknown): string | undefined {
  const { conversation_id, p_conversation, p_conversation_id, p_message } = (body ?? {}) as Row
  const place = conversation_id ?? p_conversation ?? p_conversation_id ?? p_message
  return place && String(place)
}

async function signingSecret({ own }: Database): Promise<string> {
  const [kept] = await own(query => query('select value from app.secret'))
  if (kept) return kept.value
  const value = randomBytes(32).toString('hex')
  await own(query => query('insert into app.secret values ($1)', [value]))
  return value
}

export async function startServer(copy: Copy, options: ServerOptions = {}) {
  const settings: Settings = {
    url: '',
    pages: [],
    accountsDomain: 'accounts.velmo.example',
    tokenSeconds: 3600,
    linkSeconds: 3600,
    scanner: '',
    grants: false,
    mirror: '',
    translator: '',
    speech: '',
    innerWebhooks: false,
    innerPages: [],
    proxied: false,
    ...options,
  }
  const database = openDatabase(copy)
  const tokens = tokensOf(await signingSecret(database))
  const catalog = await database.own(readCatalog)
  const trouble = faults(catalog)
  const stored = disk(copy.files)
  const relay = openRelay(database, tokens)
  await database.own(query => query('select app.free_seats()'))
  const channels = live(database, tokens, catalog, relay.endSeat)
  const copyPosts = settings.mirror ? mirror(database, stored, settings.mirror) : async () => {}
  const translate = translator(settings.translator)
  const bots = botService(database, { trusted: settings.innerWebhooks }, () => void channels.flush())
  const slow = [bots.tick, copyPosts, translateNew(database, translate)]
  const clock = await databaseClock(database)
  const jobs = startJobs(database, clock.look, channels, stored, 1000, settings.grants, slow)
  const people = accounts(database)
  const service = files(database, tokens, stored, settings)
  const once = lostAnswers<Answer>()
  // What one person asks for is held in memory until it is answered.
  const inHand = inTurn(20, false)
  const pass = paced()
  const paceOf = () =>
    database.own(async query => {
      const sql =
        "select amount, extract(epoch from span)::float * 1000 as ms from app.limits where name = 'changes'"
      return (await query<{ amount: number; ms: number }>(sql))[0]!
    })
  let pace = await paceOf()

  async function data(path: string, request: Request): Promise<Answer> {
    const person = request.person()
    const catalog = trouble.catalog()
    const routine = /^rpc\/(\w+)$/.exec(path)?.[1]
    const hasBody = !['GET', 'HEAD'].includes(request.method)
    const reads = routine ? catalog.routines.get(routine)?.every(({ reads }) => reads) : !hasBody

    async function answer(): Promise<Answer> {
      const body = hasBody ? await request.json() : undefined
      const asked = { ...request, body }
      async function work() {
        if (!reads) await pass(person.id, pace)
        return database.as(
          person,
          query =>
            routine ? callRoutine(catalog, query, routine, asked) : askTable(catalog, query, path, asked),
          reads ? request : undefined,
          reads ? undefined : placeOf(body),
        )
      }
      // What brings an id of its own is known by that.
      const isKnown = reads || Boolean((body as Row | undefined)?.id)
      const { method, query } = request
      const given = await (isKnown
        ? work()
        : once(JSON.stringify([person, method, path, query.toString(), body]), request, work))
      return { ...given, quiet: reads }
    }
    return hasBody ? inHand(`${person.id} ${reads ? 'reads' : 'changes'}`, answer) : answer()
  }

  async function broadcast(_: string, request: Request): Promise<Answer> {
    const person = request.person()
    const { messages = [] } = ((await request.json()) ?? {}) as Row
    for (const { topic, event, payload } of messages) {
      await channels.broadcast(person, `realtime:${topic}`, { type: 'broadcast', event, payload })
    }
    return { status: 202 }
  }

  function cutSockets() {
    channels.cut()
    relay.cut()
  }

  async function limit(name: string, amount: number) {
    await database.own(query => query('update app.limits set amount = $2 where name = $1', [name, amount]))
    pace = await paceOf()
  }

  const controls: Record<string, (body: Row) => unknown> = {
    fail: body => void trouble.fail(body as Fault),
    hide: body => void trouble.hide(...body.names),
    heal: trouble.clear,
    cut: cutSockets,
    clock: body => jobs.advance(body.ms),
    limit: body => limit(body.name, body.amount),
  }

  async function control(name: string, request: Request): Promise<Answer> {
    if (!options.control || !Object.hasOwn(controls, name)) throw refuse(404, '404', 'Not found')
    await controls[name]!(((await request.json()) ?? {}) as Row)
    return { status: 204 }
  }

  const asked = {
    'create-bot': createBot(database),
    'game-durak': judgeDurak(database),
    'link-preview': linkPreview(database, stored, settings.innerPages),
    'translate-message': translateMessages(database, translate),
    'transcribe-voice': transcribeVoice(database, stored, settings.speech),
  }
  const areas: [prefix: string, answer: (rest: string, request: Request) => Promise<Answer>][] = [
    ['/sb/rest/v1/', data],
    ['/sb/auth/v1/', signIn(database, people, tokens, settings)],
    ['/sb/functions/v1/call-token', callToken(database, tokens, settings)],
    ['/sb/functions/v1/', functions(database, people, asked)],
    ['/sb/storage/v1/object/', storage(database, tokens, stored)],
    ['/sb/realtime/v1/api/broadcast', broadcast],
    ['/v1/', (rest, request) => service(`v1/${rest}`, request)],
    ['/f/', (rest, request) => service(`f/${rest}`, request)],
    ['/lk/rtc/validate', checkPass(tokens)],
    ['/botapi/bot', bots.answer],
    ['/tiles/', tile],
    ['/sticker-tools/gifs', gifs],
    ['/sticker-tools/', stickerTools(people)],
    ['/media/', gif],
    ['/test/', control],
  ]

  async function answer(request: Request): Promise<Answer> {
    try {
      const area = areas.find(([prefix]) => request.path.startsWith(prefix))
      if (!area) return page(request.path)
      const given = await area[1](request.path.slice(area[0].length), request)
      if (!given.quiet && request.method !== 'GET') void bots.wake()
      return given
    } catch (error) {
      const refusal = isSqlError(error) ? sqlRefusal(error) : error
      if (refusal instanceof Refusal) return { status: refusal.status, json: refusal.body }
      console.error(error)
      return { status: 500, json: { code: 'XX000', message: 'unknown_failed', details: null, hint: null } }
    }
  }

  async function stop() {
    await Promise.all([bots.close(), jobs.stop()])
    await channels.close()
    await database.close()
  }

  const http = await listen({
    port: options.port ?? 0,
    proxied: settings.proxied,
    tokens,
    trouble,
    channels,
    relay,
    now: clock.now,
    answer,
  }).catch(async error => {
    await stop()
    throw error
  })
  settings.url = http.url

  return {
    /** The root of the file service, and with `/sb` the client library's address. */
    url: http.url,
    key: publicKey,
    accountsDomain: settings.accountsDomain,
    /** With the server's own rights, past every rule. */
    own: database.own,
    advance: jobs.advance,
    limit,
    fail: trouble.fail,
    hide: trouble.hide,
    heal: trouble.clear,
    cutSockets,
    async close() {
      cutSockets()
      await http.close()
      await stop()
    },
  }
}

export type Server = Awaited<ReturnType<typeof startServer>>
