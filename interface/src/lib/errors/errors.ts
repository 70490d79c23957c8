type ErrorTexts = Readonly<Record<string, string>>

let texts: ErrorTexts = {}
let writeTime = (time: Date) => time.toLocaleString()

/** Installs the words for what the server refuses, in the language on the screen, which also writes times its own way. */
export function setDbErrors(section: ErrorTexts, write = writeTime) {
  texts = section
  writeTime = write
}

/** Keys come from outside: "constructor" must find nothing. */
const textFor = (key: string): string | undefined => (Object.hasOwn(texts, key) ? texts[key] : undefined)

type Fields = Record<string, unknown>

const fieldsOf = (error: unknown): Fields => (typeof error === 'object' && error ? (error as Fields) : {})

const isText = (value: unknown): value is string => typeof value === 'string'

function messageOf(error: unknown, fallback = ''): string {
  if (isText(error)) return error
  if (error instanceof Error) return String(error.message)
  const { message, details, hint } = fieldsOf(error)
  return [message, details, hint].filter(isText).find(text => text.trim()) ?? fallback
}

export function errorCode(error: unknown): string | undefined {
  const { code } = fieldsOf(error)
  return isText(code) ? code : undefined
}

export const hasDbCode = (error: unknown, code: string) =>
  errorCode(error) === code || messageOf(error) === code

const NETWORK = new RegExp(
  [
    'fetch failed',
    'failed to fetch',
    'network request failed',
    'load failed',
    // A screen's own files, in the words of each browser and of the bundler.
    'error loading dynamic',
    'importing a module',
    'unable to preload',
    'network ?error',
    'connection (was )?lost',
    'appears to be offline',
    'not connected to the internet',
    'timed out',
    'timeout',
    // Of a service or a file, where a proxy has answered in its place.
    '^network$',
    '^http[ _]50[234]$',
    'NSURLErrorDomain',
    'UnknownHostException',
    'Unable to resolve host',
    'ConnectException',
    'ECONNRESET',
    'ENOTFOUND',
    'соединение потеряно',
    'соединение с интернетом',
    'интернет-соединение',
    'превышен лимит времени',
  ].join('|'),
  'i',
)

/** Of the client library. */
const LOST = ['AuthRetryableFetchError', 'FunctionsFetchError', 'FunctionsRelayError']

/** A proxy has answered in place of a function. */
function neverReached(error: unknown): boolean {
  const { status } = fieldsOf(fieldsOf(error).context)
  return [502, 503, 504].includes(status as number)
}

const isNetworkFailure = (error: unknown, message: string) =>
  LOST.includes(fieldsOf(error).name as string) || neverReached(error) || NETWORK.test(message)

export const isNetworkError = (error: unknown) => isNetworkFailure(error, messageOf(error))

const TECHNICAL = new RegExp(
  [
    '^\\s*<',
    '^\\s*[{[]',
    'Exception',
    'Error:',
    'TypeError',
    'ReferenceError',
    'SyntaxError',
    '\\w\\.(swift|kt|java)\\b',
    '\\bjava\\.',
    '\\(at ',
    '\\bPromise\\b',
    '\\bundefined\\b',
    '\\[object Object\\]',
    'PGRST\\d',
    '\\bJWT\\b',
    'violates',
    'constraint',
    'does not exist',
    'invalid input syntax',
    'permission denied',
    'status code \\d{3}',
    'HTTP ?\\d{3}',
  ].join('|'),
)

const CODE_WORD = /^([A-Za-z\d]+(_[A-Za-z\d]+)+|[A-Z]{2,}\d{2,})$/

const looksTechnical = (message: string) => TECHNICAL.test(message) || CODE_WORD.test(message.trim())

const OWN_CODE = /^((VE|BT)\d{3}|(archive|picture)_[a-z]+)$/

/** What functions of the server refuse on purpose. */
const RAISED = 'P0001'
const SERVICE_CODE = /^(PGRST|http_|[\dA-Z]{5}$)/

/** A service, a library or the browser speaks of itself, and in English. */
function speaksOfItself(error: unknown, message: string): boolean {
  const { code, status, statusCode, name = 'Error' } = fieldsOf(error)
  if (code === RAISED) return !/\s/.test(message)
  return (isText(code) && SERVICE_CODE.test(code)) || (status ?? statusCode) !== undefined || name !== 'Error'
}

/** What a person reads of a failure: the dictionary's words where it has some, never a stack or a code. */
export function errorText(error: unknown, fallback = ''): string {
  const message = messageOf(error, fallback)
  if (message === 'banned_here' && textFor(message)) return banText(error)

  const code = errorCode(error) ?? ''
  const known = textFor(message) ?? (OWN_CODE.test(code) ? textFor(code) : undefined)
  if (known !== undefined) return known

  if (isNetworkFailure(error, message)) {
    if (message) console.warn('[errorText] сеть:', message)
    return textFor('network_failed') ?? message
  }
  if (looksTechnical(message) || (message !== fallback && speaksOfItself(error, message))) {
    console.warn('[errorText]', message)
    if (fallback && fallback !== message && !looksTechnical(fallback)) return fallback
    return textFor('unknown_failed') ?? message
  }
  return message
}

/** Who was blocked also learns until when and why, where the server says so. */
function banText(error: unknown): string {
  const { until, reason } = banDetails(error)
  const lines = [textFor('banned_here')]
  const end = new Date(isText(until) || typeof until === 'number' ? until : Number.NaN)
  if (!Number.isNaN(end.getTime()))
    lines.push(textFor('banned_until')?.replace('{date}', () => writeTime(end)))
  if (isText(reason) && reason) lines.push(textFor('banned_reason')?.replace('{reason}', () => reason))
  return lines.filter(line => line !== undefined).join('\n')
}

function banDetails(error: unknown): Fields {
  const { details } = fieldsOf(error)
  if (!isText(details) || !details.startsWith('{')) return {}
  try {
    return fieldsOf(JSON.parse(details))
  } catch {
    return {}
  }
}

/** True when somebody stopped the work. A statement that the database cancelled for its length is a failure. */
export function wasCancelled(error: unknown): boolean {
  const { code, name } = fieldsOf(error)
  if (code === '57014') return false
  if (name === 'AbortError') return true
  const message = messageOf(error).toLowerCase()
  return !message.includes('canceling statement') && /\b(cancell?ed|abort(ed)?)\b/.test(message)
}
