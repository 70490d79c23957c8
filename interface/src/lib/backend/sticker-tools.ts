import { config } from '@/lib/config'
import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import type { TrimWindow } from '@/lib/media/trim'
import { request } from '@/lib/net/request'
import { type BackendClient, backendClient } from './client'

// The service that cuts out pictures, draws stickers, cuts films into short clips and finds GIFs.

/** The service has refused something, or can't be reached (`status` 0). */
export class StickerToolsError extends Error {
  override name = 'StickerToolsError'
  constructor(
    readonly code: string,
    readonly status: number,
  ) {
    super(code)
  }
}

type Client = BackendClient | null
type Source = { uri: string }
type Answer = Record<string, unknown>

/** A film goes there, is cut and comes back. */
const LONGEST_MS = 180_000

async function tokenOf(db: Client): Promise<string | undefined> {
  const session = await db?.auth.getSession().catch(() => null)
  return session?.data.session?.access_token
}

/** Headers hold letters alone, and some signs of base64 not everywhere. */
const asHeader = (params: object) =>
  bytesToBase64(new TextEncoder().encode(JSON.stringify(params)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '')

async function ask(path: string, init: RequestInit, source: Source | null, db: Client): Promise<Answer> {
  async function send() {
    const token = await tokenOf(db)
    const headers = { ...init.headers, ...(token && { authorization: `Bearer ${token}` }) }
    try {
      const body = source && (await (await request(source.uri)).blob())
      return await request(config.toolsUrl + path, { ...init, headers, body, timeout: LONGEST_MS })
    } catch {
      init.signal?.throwIfAborted()
      throw new StickerToolsError('network', 0)
    }
  }
  let answer = await send()
  if (answer.status === 401 && db) {
    await db.auth.refreshSession().catch(() => {})
    answer = await send()
  }
  const read: Answer | null = await answer.json().catch(() => null)
  if (answer.ok && read) return read
  const code = typeof read?.code === 'string' ? read.code : `http_${answer.status}`
  throw new StickerToolsError(code, answer.status)
}

export const toolsGet = (path: string, signal?: AbortSignal, db: Client = backendClient) =>
  ask(path, { signal }, null, db)

function post(path: string, source: Source | null, params: object | null, db: Client) {
  const headers = {
    'content-type': 'application/octet-stream',
    ...(params && { 'x-sticker-params': asHeader(params) }),
  }
  return ask(path, { method: 'POST', headers }, source, db)
}

/** They serve whoever is signed in. */
export const stickerToolsAvailable = () => backendClient !== null

export type Cutout = {
  /** Names it for `makeSticker`. */
  id: string
  uri: string
  width: number
  height: number
}

/** A picture without its ground. */
export async function cutoutBackground(picture: Source, db: Client = backendClient): Promise<Cutout> {
  const { id, image, width, height } = await post('/cutout', picture, null, db)
  return {
    id: String(id),
    uri: `data:image/png;base64,${image}`,
    width: Number(width),
    height: Number(height),
  }
}

/** Draws a sticker as its editor shows it. Without a picture `params` name a cut-out. */
export async function makeSticker(picture: Source | null, params: object, db: Client = backendClient) {
  const { image, animated } = await post('/make', picture, params, db)
  return {
    bytes: base64ToBytes(String(image)),
    mime: 'image/webp',
    uri: `data:image/webp;base64,${image}`,
    animated: animated === true,
  }
}

type GifClip = {
  bytes: Uint8Array<ArrayBuffer>
  poster: Uint8Array<ArrayBuffer> | null
  /** 0: the service doesn't say. */
  width: number
  height: number
  ms: number
  sound: boolean
}

/** A piece of a film, short and small enough to be kept as a GIF. */
export async function makeGifClip(
  film: Source,
  { start, length }: TrimWindow,
  db: Client = backendClient,
): Promise<GifClip> {
  const { video, poster, width, height, ms, sound } = await post('/clip', film, { start, length }, db)
  if (typeof video !== 'string' || !video) throw new StickerToolsError('bad_media', 200)
  return {
    bytes: base64ToBytes(video),
    poster: typeof poster === 'string' && poster ? base64ToBytes(poster) : null,
    width: Number(width) || 0,
    height: Number(height) || 0,
    ms: Math.max(1, Math.round(Number(ms) || 1000 * length)),
    sound: sound === true,
  }
}
