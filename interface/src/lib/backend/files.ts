import { inChunks } from '@/lib/chunks'
import { config } from '@/lib/config'
import { areaEpoch, onAccountLeft } from '@/lib/messenger/account-scope'
import { serverNow } from '@/lib/server-time'
import { type BackendClient, backendClient } from './client'
import { plainFetch } from './requests'
import { rememberLinks } from './signed-links'

// The service that holds films, their posters and files of any kind. Photos and recordings lie in buckets.

/** The service has refused something, or an upload has ended without an answer (`status` 0). */
export class FilesError extends Error {
  override name = 'FilesError'
  constructor(
    readonly code: string,
    readonly status = 0,
    /** The database's own code. */
    readonly db?: unknown,
  ) {
    super(code)
  }
}

type Answer = { code?: unknown; db?: unknown } | null

export const refusalOf = (status: number, answer: Answer) =>
  new FilesError(typeof answer?.code === 'string' ? answer.code : `http_${status}`, status, answer?.db)

type Client = BackendClient | null

export async function accessToken(db: Client): Promise<string> {
  const session = await db?.auth.getSession()
  const token = session?.data.session?.access_token
  if (!token) throw new FilesError('no_session')
  return token
}

/** Asks the service, once more with a new token when the old one has run out. */
export async function askService<T>(
  db: Client,
  path: string,
  body: object,
  signal?: AbortSignal,
): Promise<T> {
  const send = async () =>
    plainFetch(config.filesUrl.replace(/\/+$/, '') + path, {
      method: 'POST',
      headers: { authorization: `Bearer ${await accessToken(db)}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
      signal,
    })
  let answer = await send()
  if (answer.status === 401) {
    await db!.auth.refreshSession()
    answer = await send()
  }
  if (answer.ok) return answer.json()
  throw refusalOf(answer.status, await answer.json().catch(() => null))
}

export type ServiceObjectRef = { id: string; ext: string }

const UUID = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}'
const STORED = new RegExp(`^srv/(${UUID})\\.(mp4|mov|webm|jpg|bin)$`, 'i')
const LINKED = new RegExp(`/f/(${UUID})\\.[a-z\\d]{1,8}(?:\\?|$)`, 'i')

/** What a message's row names, when it lies at the service. */
export function serviceObject(name: string | null | undefined): ServiceObjectRef | null {
  const [, id, ext] = STORED.exec(name?.trim() ?? '') ?? []
  return id && ext ? { id: id.toLowerCase(), ext: ext.toLowerCase() } : null
}

/** `expires` counts seconds; `message` is the one that holds the object. */
export type FileLink = { url: string; expires: number; message?: string }

const AT_ONCE = 100
const FRESH_MS = 60_000

const links = new Map<string, FileLink>()

export const forgetFileLink = (id: string) => void links.delete(id)
export const forgetAllFileLinks = () => links.clear()
onAccountLeft(forgetAllFileLinks)

/** Asks for links of these objects and keeps none. */
export async function fileLinksOnce(
  ids: readonly string[],
  db: Client = backendClient,
  found: (id: string, link: FileLink) => void = () => {},
): Promise<Map<string, FileLink>> {
  const all = new Map<string, FileLink>()
  const wanted = [...new Set(ids.filter(Boolean))]
  for (const objects of inChunks(wanted, AT_ONCE)) {
    const answer = await askService<{ links?: Record<string, FileLink> }>(db, '/v1/links', { objects })
    for (const [id, link] of Object.entries(answer.links ?? {})) {
      if (!link?.url) continue
      all.set(id, link)
      found(id, link)
    }
  }
  return all
}

/** Links of these objects, asked for where none is known that lives a minute longer; `force`: in any case. */
export async function fileLinks(
  ids: readonly string[],
  force = false,
  db: Client = backendClient,
): Promise<Map<string, FileLink>> {
  const all = new Map<string, FileLink>()
  for (const id of force ? [] : ids) {
    const link = links.get(id)
    if (link && link.expires * 1000 - serverNow() > FRESH_MS) all.set(id, link)
  }
  const epoch = areaEpoch()
  const asked = await fileLinksOnce(
    ids.filter(id => !all.has(id)),
    db,
    (id, link) => {
      if (epoch === areaEpoch()) links.set(id, link)
    },
  )
  return new Map([...all, ...asked])
}

async function urlOf(id: string | undefined, force: boolean, db: Client): Promise<string | null> {
  if (!id) return null
  return (await fileLinks([id], force, db)).get(id)?.url ?? null
}

const linkedObject = (url: string) => LINKED.exec(url)?.[1]?.toLowerCase()

/** An address that works, for one that may have run out; null: it is none of the service, or the object is gone. */
export const liveFileUrl = (url: string, db: Client = backendClient) => urlOf(linkedObject(url), false, db)

const SIGNED = /\/storage\/v1\/object\/sign\/([^/?]+)\/([^?]+)/
/** As long as the links that come with messages. */
const SIGNED_S = 604_800

/** Photos and recordings lie in buckets, and a link names where. */
async function signAgain(url: string, db: Client): Promise<string | null> {
  const [, bucket, name] = SIGNED.exec(url) ?? []
  if (!bucket || !name || !db) return null
  const path = decodeURIComponent(name)
  const epoch = areaEpoch()
  const { data } = await db.storage.from(bucket).createSignedUrl(path, SIGNED_S)
  if (!data) return null
  if (epoch === areaEpoch()) rememberLinks([[path, data.signedUrl]])
  return data.signedUrl
}

/** Objects of what was sent from here, by its address on this page: the person may delete or move the original. */
const sentObjects = new Map<string, string>()
onAccountLeft(() => sentObjects.clear())
export const rememberOriginal = (address: string, id: string) => void sentObjects.set(address, id)

/** The same for one that has just failed, also of a photo or recording, or of a file that was sent from here. */
export const refreshFileUrl = async (url: string, db: Client = backendClient) =>
  (await urlOf(linkedObject(url) ?? sentObjects.get(url), true, db)) ?? signAgain(url, db)

export const objectFileUrl = (id: string, db: Client = backendClient) => urlOf(id, true, db)

export type ServiceForwardResult = {
  receipt: string
  object: string
  kind: string
  name?: string | null
  size?: number
  width?: number | null
  height?: number | null
}

/** Copies an object for a message in another chat. */
export const forwardObject = (object: string, to: string, db: Client = backendClient) =>
  askService<ServiceForwardResult>(db, '/v1/forward', { object, to })
