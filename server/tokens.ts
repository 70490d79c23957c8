import { createHmac, timingSafeEqual } from 'node:crypto'

export type Claims = Record<string, unknown> & { exp: number }

export const nowInSeconds = () => Math.floor(Date.now() / 1000)

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
const head = encode({ alg: 'HS256', typ: 'JWT' })

/** Signed tokens. They live in real time, since the browser renews them by its own clock. */
export function tokensOf(secret: string) {
  const mac = (text: string) => createHmac('sha256', secret).update(text).digest('base64url')
  function same(one: string, other: string) {
    const [given, right] = [Buffer.from(one), Buffer.from(other)]
    return given.length === right.length && timingSafeEqual(given, right)
  }

  return {
    mac,
    same,
    sign(claims: Claims) {
      const text = `${head}.${encode(claims)}`
      return `${text}.${mac(text)}`
    },
    /** The claims of a token that is ours and still valid. */
    read(token: string): Claims | null {
      const [given, claims, signature] = token.split('.')
      if (given !== head || !claims || !signature || !same(mac(`${given}.${claims}`), signature)) return null
      const read = JSON.parse(Buffer.from(claims, 'base64url').toString()) as Claims
      return read.exp > nowInSeconds() ? read : null
    },
  }
}

export type Tokens = ReturnType<typeof tokensOf>
