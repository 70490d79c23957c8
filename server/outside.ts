// Requests to addresses that others have named: they reach the internet alone, never the server's own network.
import { type LookupAddress, type LookupOptions, lookup } from 'node:dns'
import { type IncomingMessage, request as requestPlain } from 'node:http'
import { request } from 'node:https'
import { BlockList, isIP, type LookupFunction } from 'node:net'

const listOf = (type: 'ipv4' | 'ipv6', ranges: readonly string[]) => {
  const list = new BlockList()
  for (const range of ranges) {
    const [net, bits] = range.split('/') as [string, string]
    list.addSubnet(net, Number(bits), type)
  }
  return list
}

// One list would hold each address of the old form against the ranges of the new.
const inner = listOf('ipv4', [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '224.0.0.0/3',
])
const global = listOf('ipv6', ['2000::/3'])
/** They carry an address of the old form. */
const tunnels = listOf('ipv6', ['2001::/23', '2002::/16'])

export function isInner(address: string): boolean {
  if (isIP(address) !== 6) return !isIP(address) || inner.check(address)
  return !global.check(address, 'ipv6') || tunnels.check(address, 'ipv6')
}

const refusal = () => new Error('The address is not open to the internet')

/** The connection goes to the very address that was tested. */
const publicLookup: LookupFunction = (host, options, done) => {
  const all: LookupOptions = { ...options, all: true }
  lookup(host, all, (error, found) => {
    const addresses = found as LookupAddress[] | undefined
    const first = addresses?.[0]
    if (error || !first) return done(error ?? refusal(), '')
    if (addresses.some(({ address }) => isInner(address))) return done(refusal(), '')
    if (options.all) return done(null, addresses)
    done(null, first.address, first.family)
  })
}

export type Outside = {
  /** Also addresses of the server's own network, and certificates that only it knows. */
  trusted?: boolean
}

/** How to connect there; refused at once where the address itself is an inner one. */
function wayTo({ hostname }: URL, { trusted }: Outside) {
  if (trusted) return { agent: false, rejectUnauthorized: false }
  const host = hostname.replace(/^\[|\]$/g, '')
  if (isIP(host) && isInner(host)) throw refusal()
  return { agent: false, lookup: publicLookup }
}

const mostAnswered = 65_536

/** Undefined for whatever is longer, or no JSON. */
async function shortJson(answer: IncomingMessage): Promise<unknown> {
  let text = ''
  try {
    for await (const part of answer.setEncoding('utf8')) {
      text += part
      if (text.length > mostAnswered) return undefined
    }
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Sends JSON by `https:`, follows no redirects, and answers the status; where that is good, the JSON that comes too. */
export function postOutside(
  address: string,
  body: unknown,
  headers: Record<string, string>,
  outside: Outside,
  stopping: AbortSignal,
) {
  const url = new URL(address)
  return new Promise<{ status: number; json?: Promise<unknown> }>((resolve, reject) => {
    if (url.protocol !== 'https:') throw refusal()
    const sent = request(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      signal: AbortSignal.any([AbortSignal.timeout(10_000), stopping]),
      ...wayTo(url, outside),
    })
    sent.on('error', reject)
    sent.once('response', answer => {
      const { statusCode: status = 0 } = answer
      if (status >= 200 && status < 300) return resolve({ status, json: shortJson(answer) })
      answer.destroy()
      resolve({ status })
    })
    sent.end(JSON.stringify(body))
  })
}

const mostRedirects = 3

function get(url: URL, signal: AbortSignal, trusted: boolean, accept: string) {
  return new Promise<IncomingMessage>((resolve, reject) => {
    const isPage = /^https?:$/.test(url.protocol) && !url.username && !url.password
    if (!isPage || !(trusted || ['', '80', '443'].includes(url.port))) throw refusal()
    const ask = url.protocol === 'https:' ? request : requestPlain
    const headers = { accept, 'accept-encoding': 'identity', 'user-agent': 'Velmo' }
    ask(url, { headers, signal, ...wayTo(url, { trusted }) })
      .on('error', reject)
      .once('response', resolve)
      .end()
  })
}

/** Opens a page, by way of a few redirects. `trusted`: hosts that may also lie in the server's own network. */
export async function openOutside(
  address: string,
  signal: AbortSignal,
  trusted: readonly string[],
  accept = 'text/html',
) {
  let url = new URL(address)
  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    const answer = await get(url, signal, trusted.includes(url.host), accept)
    const { statusCode = 0, headers } = answer
    if (statusCode < 300 || statusCode >= 400 || !headers.location) return { url, answer }
    answer.destroy()
    url = new URL(headers.location, url)
  }
  throw new Error('The page lies behind too many redirects')
}
