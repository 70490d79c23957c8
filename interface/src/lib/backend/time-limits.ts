/** Gives one request a limit of its own, in ms. It never leaves the page. */
export const LIMIT_HEADER = 'x-velmo-limit-ms'

export const DEFAULT_MS = 15_000

type Asked = { address: string; method: string; body?: unknown }

export const isRefresh = ({ address, method }: Asked) =>
  method === 'POST' && address.includes('/auth/v1/token') && address.includes('grant_type=refresh_token')

/** How the names of functions begin that may be called twice. */
const reads =
  'list_ my_ find_ search_ featured_ has_ peek_ browse_ see_ chat_open chat_closed touch_presence ' +
  'mark_conversation_read member_count channel_stats author_stories blocked_people primary_invite ' +
  'pinned_message topic_pinned_message link_preview_cached unread_totals set_region'

export const isReadFunction = (address: string) =>
  reads.split(' ').some(beginning => address.includes(`/rpc/${beginning}`))

const isUpload = ({ address, method, body }: Asked) =>
  address.includes('/storage/v1/') && /^(POST|PUT)$/.test(method) && body != null && typeof body !== 'string'

const isWrite = ({ address, method }: Asked) =>
  address.includes('/rest/v1/') && !/^(GET|HEAD)$/.test(method) && !isReadFunction(address)

/** The first that fits decides. */
const limits: [(asked: Asked) => boolean, ms: number][] = [
  [isRefresh, 6000],
  [({ address }) => address.includes('/functions/v1/transcribe-voice'), 150_000],
  [({ address }) => address.includes('/functions/v1/'), 60_000],
  [isUpload, 600_000],
  [isWrite, 60_000],
]

export const limitOf = (asked: Asked) => limits.find(([fits]) => fits(asked))?.[1] ?? DEFAULT_MS

/** Null: what was wished for counts only for tables and functions, and from one second to one minute. */
export function ownLimit(address: string, wished: string | null): number | null {
  const ms = Number(wished)
  return wished && address.includes('/rest/v1/') && ms >= 1000 && ms <= 60_000 ? ms : null
}
