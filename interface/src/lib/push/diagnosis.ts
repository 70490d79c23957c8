/*
 * Walks through the stations a notification depends on and writes one line for each finding.
 * `follow` goes in order: system, permission, token, server, session, saved token, number of
 * devices, and a test notification. It stops where the later steps would have nothing to work
 * with, but goes on after a missing permission or token, since the server can still be looked at.
 * The lines gathered on the way also decide `ok`, and the latest decisions about showing
 * notifications close the report.
 */
import type { BackendClient } from '@/lib/backend/client'
import { errorText } from '@/lib/errors/errors'
import { lastNotificationDecisions } from './presentation'
import type { Registration } from './registration'
import type { SystemNotifications } from './system'

/** Of the dictionary's section `pushCheck`. */
type Texts = Record<
  | 'notDevice'
  | 'device'
  | 'askFailed'
  | 'granted'
  | 'canAskAgain'
  | 'deniedForever'
  | 'tokenGot'
  | 'tokenFailed'
  | 'tokenEmpty'
  | 'noServer'
  | 'noSession'
  | 'tokenSaved'
  | 'tokenRejected'
  | 'devices'
  | 'noDevices'
  | 'devicesFailed'
  | 'quietError'
  | 'testTitle'
  | 'testBody'
  | 'testSent'
  | 'testFailed',
  string
>

/**
 * With a system that yields a token, and a `db` with a session, `registration` must be there too:
 * `follow` uses it unchecked.
 */
type Way = {
  system: SystemNotifications | null
  db: BackendClient | null
  registration: Pick<Registration, 'claimAgain' | 'lastError'> | null
}

/** `ok`: no line says that something is wrong. */
export type PushDiagnosis = { lines: string[]; ok: boolean }

const TEST_AFTER_MS = 2000
const SHOWN_LETTERS = 12

const reasonOf = (error: unknown) => errorText(error, String(error))
const shortId = (id: string | null) => id?.slice(0, 8) ?? '—'

/** Follows the way of a notification from the server to this device, and says where it ends. */
export async function diagnosePush(texts: Texts, { system, db, registration }: Way): Promise<PushDiagnosis> {
  const lines: string[] = []
  // Fills the first placeholder in braces, whatever its name. The replacement is a function so
  // that a `$&` in an error text is taken literally.
  const say = (mark: '✓' | '✗' | '→' | '·', text: string, value: string | number = '') =>
    lines.push(`${mark} ${text.replace(/\{\w+\}/, () => String(value))}`)

  // Says itself what went wrong and returns an empty string then, so that the caller merely skips
  // the saving. `follow` has already made sure of `system`.
  async function tryToken(): Promise<string> {
    try {
      const token = await system!.token()
      if (typeof token === 'string' && token) {
        // Only the first 12 characters go into the report: enough to recognise the token, not to
        // use it.
        say('✓', texts.tokenGot, `${token.slice(0, SHOWN_LETTERS)}…`)
        return token
      }
      say('✗', texts.tokenEmpty)
    } catch (error) {
      say('✗', texts.tokenFailed, reasonOf(error))
    }
    return ''
  }

  async function countDevices(userId: string) {
    // `head` asks for the exact count without fetching any rows.
    const { count, error } = await db!
      .from('push_tokens')
      .select('token', { count: 'exact', head: true })
      .eq('user_id', userId)
    if (error) say('✗', texts.devicesFailed, reasonOf(error))
    else if (count) say('✓', texts.devices, count)
    else say('✗', texts.noDevices)
  }

  // `return say(…)` adds the line and leaves in one go; the number it returns is ignored.
  async function follow() {
    if (!system) return say('✗', texts.notDevice)
    say('✓', texts.device, 'web')
    let granted = false
    try {
      const answer = await system.permission()
      // Either field is enough, as in `permissionOf`.
      granted = answer?.granted || answer?.status === 'granted'
      if (granted) say('✓', texts.granted)
      else say('✗', answer?.canAskAgain ? texts.canAskAgain : texts.deniedForever)
    } catch (error) {
      return say('✗', texts.askFailed, reasonOf(error))
    }
    const token = granted ? await tryToken() : ''
    if (!db) return say('✗', texts.noServer)
    const { session } = (await db.auth.getSession()).data
    if (!session) return say('✗', texts.noSession)
    if (token)
      await registration!.claimAgain(token).then(
        () => say('✓', texts.tokenSaved),
        error => say('✗', texts.tokenRejected, reasonOf(error)),
      )
    await countDevices(session.user.id)
    if (registration?.lastError()) say('✗', texts.quietError, registration.lastError())
    // The arrow is neither success nor failure: handing the test over doesn't prove that it will
    // be shown.
    await system.notify({ title: texts.testTitle, body: texts.testBody }, TEST_AFTER_MS).then(
      () => say('→', texts.testSent),
      error => say('✗', texts.testFailed, reasonOf(error)),
    )
    for (const { at, from, open, shown } of lastNotificationDecisions()) {
      const time = new Date(at).toLocaleTimeString()
      say('·', `${time} ${shortId(from)} → ${shortId(open)} ${shown ? '(показано)' : '(скрыто)'}`)
    }
  }
  await follow()
  // The mark opens its line, so a single ✗ anywhere makes the whole diagnosis fail, early exits
  // included.
  return { lines, ok: !lines.some(line => line.startsWith('✗')) }
}
