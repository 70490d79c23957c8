// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest'
import { currentText } from '@/i18n/i18n'
import { loadAllTexts, loadStartLanguage, shownTexts } from '@/i18n/start'
import { createBackendClient } from '@/lib/backend/client'
import { askService } from '@/lib/backend/files'
import { toolsGet } from '@/lib/backend/sticker-tools'
import { config } from '@/lib/config'
import { errorText } from '@/lib/errors/errors'

/**
 * The helpers return functions, not ready answers: the body of a `Response` can be read only once,
 * and several ways ask for the same answer in turn.
 */
const json = (status: number, body: object) => () => Response.json(body, { status })
const page = (status: number, title: string) => () =>
  new Response(`<html><head><title>${status} ${title}</title></head></html>`, {
    status,
    statusText: title,
    headers: { 'content-type': 'text/html' },
  })
const plain = (status: number, text: string) => () => new Response(text, { status })
/**
 * The form in which the database's gateway refuses. The hint is an English sentence on purpose, so
 * a text that passed it on to people would fail the check for Latin letters.
 */
const refusal = (status: number, code: string, message: string) =>
  json(status, { code, message, details: null, hint: 'Try the hint' })
/**
 * Storage repeats the status in the body, as a string: `bucket(404, …)` answers with status 404
 * and with `statusCode: '404'`.
 */
const bucket = (statusCode: number, error: string, message: string) =>
  json(statusCode, { statusCode: String(statusCode), error, message })

const answers: Record<string, () => Response> = {
  'a line that broke': () => {
    // This is how `fetch` itself fails when no answer arrives. Thrown inside the async stub of
    // `readAll`, it reaches the caller as a rejected promise.
    throw new TypeError('Failed to fetch')
  },
  'a proxy without a server': page(502, 'Bad Gateway'),
  'a balancer without one': plain(503, 'no healthy upstream'),
  'a proxy that waited': page(504, 'Gateway Time-out'),
  'a firewall': page(403, 'Forbidden'),
  'a proxy with a limit of its own': page(413, 'Request Entity Too Large'),
  'a proxy that counts': plain(429, 'error code: 1015'),
  'a hotel’s sign-in page': page(200, 'Welcome'),
  'a broken server': plain(500, ''),
  'a server without its database': refusal(503, '08006', 'The database is away'),
  'a fault of the server': refusal(500, 'XX000', 'Internal error'),
  'too slow a statement': refusal(504, '57014', 'canceling statement due to statement timeout'),
  'a token that ran out': refusal(401, 'PGRST303', 'JWT expired'),
  'no row': refusal(406, 'PGRST116', 'Cannot coerce the result to a single JSON object'),
  'an older server': refusal(404, 'PGRST202', 'Could not find the function in the schema cache'),
  'a row of somebody else': refusal(403, '42501', 'new row violates row-level security policy'),
  'a word for people that is too new': refusal(400, 'P0001', 'frozen'),
  'a file that is gone': bucket(404, 'not_found', 'Object not found'),
  'a file that stands already': bucket(409, 'Duplicate', 'The resource already exists'),
  'a full storage': bucket(403, 'Unauthorized', 'VE002'),
}

/** Of the services beside the database. */
const theirs: typeof answers = {
  'a full server': json(507, { code: 'storage_full', db: 'VE007' }),
  'a virus': json(400, { code: 'infected' }),
  'an upload that is unknown': json(404, { code: 'no_upload' }),
  'a service that has much to do': json(503, { code: 'busy', error: 'busy' }),
}

const db = createBackendClient('https://gateway.example/sb', 'key')
/**
 * Only the session calls of a client. The cast lets it pass where a whole client is expected.
 */
const signedIn = {
  auth: {
    getSession: async () => ({ data: { session: { access_token: 'token' } } }),
    // Refreshing changes nothing here, and `getSession` keeps giving the same token, so an answer
    // that refuses the token is still the answer after a refresh.
    refreshSession: async () => {},
  },
} as never

/**
 * The client's calls resolve with an `error` field, while the services below reject. Both helpers
 * give null when nothing failed, so `readAll` can treat all ways alike.
 */
const errorOf = async (asked: PromiseLike<{ error: unknown }>) => (await asked).error
const thrownBy = (asked: Promise<unknown>) => asked.then(() => null).catch(error => error)
/**
 * Kept apart from the other ways because the answers in `theirs` are put to these two alone.
 */
const services: Record<string, () => Promise<unknown>> = {
  'file service': () => thrownBy(askService(signedIn, '/v1/links', {})),
  'sticker tools': () => thrownBy(toolsGet('/gifs', undefined, signedIn)),
}
const ways: typeof services = {
  ...services,
  // Without its own repeats the client reports a failed read at once, and the test doesn't sit
  // through pauses.
  table: () => errorOf(db.from('profiles').select().retry(false)),
  routine: () => errorOf(db.rpc('pin_chat')),
  upload: () => errorOf(db.storage.from('attachments').upload('a.jpg', new Blob(['a']))),
  link: () => errorOf(db.storage.from('attachments').createSignedUrl('a.jpg', 60)),
  function: () => errorOf(db.functions.invoke('game-durak')),
  'sign-in': () => errorOf(db.auth.signInWithPassword({ email: 'a@b.example', password: 'secret' })),
}

/** What people read of each failure, by its way and what was answered. */
async function readAll(asked: typeof ways, given: typeof answers) {
  const read: Record<string, string> = {}
  for (const [said, answer] of Object.entries(given)) {
    // The stub is global, so the ways are asked one after another and the next answer is set only
    // when all of them are through.
    vi.stubGlobal('fetch', async () => answer())
    for (const [way, ask] of Object.entries(asked)) {
      const error = await ask()
      // A way that takes the answer for a success leaves no entry, as may happen with a page of
      // status 200. The app's name is taken out first, since its Latin letters are no leak.
      if (error) read[`${way}: ${said}`] = errorText(error).replace('Velmo', '')
    }
  }
  return read
}

beforeAll(async () => {
  // The services' addresses come from this shared object, so it has to be filled before the first
  // way is asked.
  Object.assign(config, { filesUrl: 'https://gateway.example', toolsUrl: 'https://gateway.example/tools' })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await loadStartLanguage()
  await loadAllTexts()
})

// None of them has Latin letters: neither a code nor a tag nor an English sentence gets through.
test.each(['ru', 'ar', 'kk'] as const)('in %s every failure reads as words of it', async language => {
  await shownTexts.get()!.start.setLanguage(language)
  const read = { ...(await readAll(ways, answers)), ...(await readAll(services, theirs)) }
  // Twenty answers by eight ways and four by two make 168 at most. The bound leaves room for
  // answers that pass as successes, yet keeps the next check from holding merely because little
  // was read.
  expect(Object.keys(read).length).toBeGreaterThan(140)
  // The offenders are compared with an empty list, so a failing run prints each way with its text.
  // A blank text counts as an offender too.
  expect(Object.entries(read).filter(([, text]) => !text.trim() || /[a-z<{}]/i.test(text))).toEqual([])
})

test('a proxy without a server behind it counts as a line that broke', async () => {
  // Read while the test runs: the tests above have changed the language, and the comparison must
  // use the one that is current now.
  const { network_failed } = currentText().dbErrors
  const names = [
    'a line that broke',
    'a proxy without a server',
    'a balancer without one',
    'a proxy that waited',
  ]
  const read = await readAll(ways, Object.fromEntries(names.map(name => [name, answers[name]!])))
  // Four answers by eight ways: 32 entries. A way that took one of these answers for a success
  // would be missing from the count.
  expect(Object.keys(read).length).toBe(names.length * Object.keys(ways).length)
  expect(Object.entries(read).filter(([, text]) => text !== network_failed)).toEqual([])
})

test('what a proxy finds too large reads so, wherever files and rows go', async () => {
  const said = 'a proxy with a limit of its own'
  const read = await readAll(ways, { [said]: answers[said]! })
  const { http_413 } = currentText().dbErrors
  const others = Object.keys(read).filter(way => read[way] !== http_413)
  // Six of the eight ways must read as too large. These two stand in the order in which `ways`
  // lists them, which the comparison relies on.
  expect(others).toEqual([`function: ${said}`, `sign-in: ${said}`])
})
