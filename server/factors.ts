// The second factor: six digits from an authenticator app.
import { createHmac } from 'node:crypto'
import { type Accounts, lacksSecondStep, type Member } from './accounts'
import type { Database, Row } from './database'
import { denied, hurried } from './refusal'
import type { Tokens } from './tokens'
import type { Answer, Request } from './web'

/** The code is the message as well: the screens have words of their own for what they don't know. */
const refuse = (status: number, code: string) => denied(status, code, code)

const STEP_SECONDS = 30
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/**
 * The bits are joined into one string and cut into groups of five, each picking a letter. A rest
 * of fewer than five bits is dropped without padding; 20 bytes give 160 bits, so exactly 32
 * letters and no rest.
 */
function base32(bytes: Buffer): string {
  const bits = [...bytes].map(byte => byte.toString(2).padStart(8, '0')).join('')
  return (bits.match(/.{5}/g) ?? []).map(five => LETTERS[Number.parseInt(five, 2)]).join('')
}

/**
 * The step is hashed as eight bytes, highest first, because authenticator apps hash it in that
 * form; another width or order would give other digits.
 */
export function codeAt(secret: Buffer, step: number): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const hash = createHmac('sha1', secret).update(counter).digest()
  // The low four bits of the last byte say where to read, 0 to 15, so the four bytes end at index
  // 18 at the latest, within the 20 of a SHA-1 hash. The mask drops the top bit, as the standard
  // has it.
  const number = hash.readUInt32BE(hash.at(-1)! & 15) & 0x7fffffff
  return String(number % 1_000_000).padStart(6, '0')
}

type Session = {
  me: (request: Request) => Promise<Member>
  afterSecondStep: (request: Request) => Promise<Answer>
}

/**
 * Enrolling, challenging and verifying follow each other: the insert gives an id, the id gives the
 * secret, and a code counts only together with a challenge that is still open.
 */
export function factors({ own }: Database, accounts: Accounts, tokens: Tokens, session: Session) {
  // Derived from the id, so none is stored; 160 bits, as the apps expect.
  const secretOf = (factor: string) =>
    Buffer.from(tokens.mac(`factor ${factor}`), 'base64url').subarray(0, 20)

  const needSecondStep = (account: Member) => {
    if (lacksSecondStep(account)) throw refuse(403, 'insufficient_aal')
  }

  const isVerified = ({ factors }: Member, factor: string) =>
    factors.some(({ id, status }) => id === factor && status === 'verified')

  async function enroll(account: Member, request: Request): Promise<Answer> {
    const { factor_type: type, friendly_name: name, issuer = 'Velmo' } = ((await request.json()) ?? {}) as Row
    if (type !== 'totp') throw denied(400, 'validation_failed', 'Only totp factors are known')
    // Nobody else is ever asked for one: added by a thief, it would keep the owner from changing the password.
    const [{ staff }] = (await own(query => query('select app.is_staff($1) as staff', [account.id]))) as [Row]
    if (!staff) throw refuse(403, 'not_staff')
    // Whoever has only the password could otherwise take the second step with an app of their own.
    needSecondStep(account)
    // Verified factors stay. A second enrolment replaces the unfinished one, and as the secret
    // follows from the id, the earlier QR code stops working.
    const [made] = await own(async query => {
      // One that was begun and never used is given up.
      await query('delete from app.factors where user_id = $1 and not verified', [account.id])
      const sql = 'insert into app.factors (user_id, friendly_name) values ($1, $2) returning id'
      return query(sql, [account.id, name ?? null])
    })
    const secret = base32(secretOf(made!.id))
    const label = encodeURIComponent(`${issuer}:${account.velmo_id}`)
    const uri = `otpauth://totp/${label}?secret=${secret}&issuer=${encodeURIComponent(issuer)}`
    return { status: 200, json: { id: made!.id, type, friendly_name: name, totp: { secret, uri } } }
  }

  async function challenge(factor: string): Promise<Answer> {
    const sql = `insert into app.challenges (factor_id) values ($1)
      returning id, extract(epoch from ends_at)::int as expires_at`
    const [made] = await own(query => query(sql, [factor]))
    return { status: 200, json: { ...made, type: 'totp' } }
  }

  async function verify(account: Member, request: Request, factor: string): Promise<Answer> {
    // One that was begun elsewhere before the account had its first.
    if (!isVerified(account, factor)) needSecondStep(account)
    const { challenge_id: asked, code } = ((await request.json()) ?? {}) as Row
    // Asked before the challenge is deleted, so a refusal here leaves it usable.
    if (!(await accounts.mayTry('codes', account.id))) throw hurried()
    // The delete uses the challenge up whatever the code turns out to be. Comparing the id as text
    // lets a malformed one find no row instead of failing, and the database's clock decides both
    // the life and the step: 1000000015 seconds are step 33333333.
    const [open] = await own(query =>
      query(
        `delete from app.challenges where id::text = $1 and factor_id = $2
        returning ends_at > app.now() as lives, floor(extract(epoch from app.now()) / ${STEP_SECONDS})::int as step`,
        [String(asked), factor],
      ),
    )
    if (!open?.lives) throw refuse(422, 'mfa_challenge_expired')
    const secret = secretOf(factor)
    // The steps before and after count too, for a phone whose clock is a little off. The code is
    // compared as text, leading zeros included.
    const step = [open.step, open.step - 1, open.step + 1].find(each => codeAt(secret, each) === String(code))
    // A code works once: after step 100 was used, 99 and 100 update no row and 101 does. Check and
    // mark are one statement, so two requests with the same code can't both pass.
    const sql = 'update app.factors set verified = true, used = $2 where id = $1 and used < $2 returning id'
    const [right] = step === undefined ? [] : await own(query => query(sql, [factor, step]))
    if (!right) throw refuse(422, 'mfa_verification_failed')
    await accounts.forgetTries('codes', account.id)
    return session.afterSecondStep(request)
  }

  // An unverified factor may go without the second step; a verified one may not, or the password
  // alone would be enough to drop it.
  async function remove(account: Member, factor: string): Promise<Answer> {
    if (isVerified(account, factor)) needSecondStep(account)
    await own(query => query('delete from app.factors where id = $1', [factor]))
    return { status: 200, json: { id: factor } }
  }

  return async (path: string, request: Request): Promise<Answer> => {
    const account = await session.me(request)
    // The first segment is ignored. Without a third one the act is empty, so the route keeps its
    // trailing space, as in 'DELETE '.
    const [, factor, act = ''] = path.split('/')
    const route = `${request.method} ${act}`
    if (!factor && route === 'POST ') return enroll(account, request)
    // The functions below take the factor's id without asking whose it is, so this check has to
    // stay before them.
    if (!account.factors.some(({ id }) => id === factor)) throw refuse(404, 'mfa_factor_not_found')
    if (route === 'POST challenge') return challenge(factor!)
    if (route === 'POST verify') return verify(account, request, factor!)
    if (route === 'DELETE ') return remove(account, factor!)
    throw denied(404, 'not_found', 'Not found')
  }
}
