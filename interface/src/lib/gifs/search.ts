import { toolsGet } from '@/lib/backend/sticker-tools'

/** A GIF that was found. */
export type GifItem = {
  id: string
  title: string
  width: number
  height: number
  /** Moving, and small enough to be shown by the dozen. */
  preview: string
  /** What is sent. */
  mp4: string
  /** 0: the service doesn't say. */
  mp4Bytes: number
  still: string | null
}

export type GifPage = {
  items: GifItem[]
  /** Where the next page begins; null at the end. */
  next: number | null
}

const FRESH_MS = 600_000
const MOST_PAGES = 60

const pages = new Map<string, GifPage & { at: number }>()

export function readGif(found: unknown): GifItem | null {
  const { id, title, width, height, preview, mp4, mp4Bytes, still } = (found ?? {}) as Record<string, unknown>
  if (typeof id !== 'string' || typeof preview !== 'string' || typeof mp4 !== 'string' || !mp4) return null
  if (!(Number(width) > 0 && Number(height) > 0)) return null
  return {
    id,
    title: String(title ?? ''),
    width: Number(width),
    height: Number(height),
    preview,
    mp4,
    mp4Bytes: typeof mp4Bytes === 'number' ? mp4Bytes : 0,
    still: typeof still === 'string' ? still : null,
  }
}

const isGif = (found: GifItem | null) => found !== null

/** Without words: what many people send these days. */
export async function searchGifs(
  words: string,
  offset: number,
  lang: string,
  signal?: AbortSignal,
): Promise<GifPage> {
  const asked = new URLSearchParams({
    q: words.trim().toLowerCase(),
    offset: String(offset),
    lang,
  }).toString()
  const known = pages.get(asked)
  if (known && Date.now() - known.at < FRESH_MS) return known
  const { items, next } = await toolsGet(`/gifs?${asked}`, signal)
  const page = {
    items: (Array.isArray(items) ? items : []).map(readGif).filter(isGif),
    next: typeof next === 'number' ? next : null,
  }
  pages.set(asked, { ...page, at: Date.now() })
  if (pages.size > MOST_PAGES) pages.delete(pages.keys().next().value!)
  return page
}
