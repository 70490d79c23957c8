import { LogLevel, setLogExtension, setLogLevel } from 'livekit-client'

// What happened while a call was set up and ran. It goes to the console, and to the server if that asks for it.

const JOURNAL_LIMIT = 600
const CONTEXT_LENGTH = 160
/** Keys, tokens and addresses with one: nothing else is as long in one piece. */
const SECRETS = /[\w+/=-]{40,}/g

const started = performance.now()
let on = false
let lines: string[] = []

export function callDiag(text: string) {
  if (!on) return
  const seconds = ((performance.now() - started) / 1000).toFixed(2)
  const line = `+${seconds}s ${text.replace(SECRETS, '…')}`
  console.warn(`[velmo-e2ee] ${line}`)
  if (lines.length < JOURNAL_LIMIT) lines.push(line)
}

const isPlace = (context: object) => 'room' in context

/** From now on until the page is loaded anew. */
export function enableCallDiagnostics() {
  if (on) return
  on = true
  setLogLevel(LogLevel.info)
  setLogExtension((level, message, context) => {
    if (level < LogLevel.info) return
    const told =
      context && typeof context === 'object' && !isPlace(context) ? ` ${JSON.stringify(context)}` : ''
    callDiag(`${LogLevel[level]} ${message}${told.slice(0, CONTEXT_LENGTH + 1)}`)
  })
}

export function startCallJournal() {
  lines = []
}

export function takeCallJournal(): string[] {
  const taken = lines
  lines = []
  return taken
}
