import { command, order } from './chromium'
import { type StandInSession, schemes } from './network'

// Chromium serves no schemes of others, so it sees the page under this name, which never resolves.
const PAGE_ORIGIN = 'https://velmo.invalid'
const HOST_ORIGIN = 'app://velmo'

const swap = (address: string, from: string, to: string) =>
  address === from || address.startsWith(`${from}/`) ? to + address.slice(from.length) : address
export const toPage = (address: string) => swap(address, HOST_ORIGIN, PAGE_ORIGIN)
export const toHost = (address: string) => swap(address, PAGE_ORIGIN, HOST_ORIGIN)

/** What Chromium has to ask about before it loads it. */
export const patternsOf = ({ webRequest }: StandInSession) => [
  ...[`${PAGE_ORIGIN}/*`, ...(webRequest.filters.get('headers')?.urls ?? [])].map(urlPattern => ({
    urlPattern,
  })),
  { urlPattern: '*', resourceType: 'Document' },
]

type Paused = { requestId: string; request: { url: string; headers: Record<string, string> } }

/** Serves the page's own addresses; any other request goes on, with the headers that the shell wants. */
export async function answerRequest(session: StandInSession, { requestId, request }: Paused, from: string) {
  const url = toHost(request.url)
  if (request.url.startsWith(`${PAGE_ORIGIN}/`)) {
    const answer = await schemes.get('app')!(new Request(url, { headers: request.headers }))
    const answered = {
      requestId,
      responseCode: answer.status,
      responseHeaders: [...answer.headers].map(([name, value]) => ({ name, value })),
      body: Buffer.from(await answer.arrayBuffer()).toString('base64'),
    }
    await command('Fetch.fulfillRequest', answered, from)
    return
  }
  const change = session.webRequest.find('headers', url)
  if (!change) {
    await command('Fetch.continueRequest', { requestId }, from)
    return
  }
  change({ url, requestHeaders: request.headers }, ({ requestHeaders }: { requestHeaders: object }) => {
    const headers = Object.entries(requestHeaders).map(([name, value]) => ({ name, value }))
    order('Fetch.continueRequest', { requestId, headers }, from)
  })
}
