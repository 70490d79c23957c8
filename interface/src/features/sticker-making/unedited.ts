import { makeSticker, StickerToolsError, stickerToolsAvailable } from '@/lib/backend/sticker-tools'
import { hasDbCode } from '@/lib/errors/errors'
import type { StickerFile } from '@/lib/messenger/areas/stickers'
import { dropStill, prepareSticker, StickerFileError, stillForTools } from './files'
import type { EditorSource } from './sources'

const AS_IT_IS = {
  view: { scale: 1, x: 0, y: 0 },
  outline: false,
  texts: [],
  cutout: null,
  start: 0,
  erase: [],
}

/** What the tools are sent; `stillForTools` may not be able to read what they can. */
export const sourceForTools = (source: EditorSource) =>
  source.video || source.animated ? Promise.resolve(source) : stillForTools(source).catch(() => source)

/** Whether the tools are to blame, and a picture may become a sticker without them. */
export const toolsAreAway = (error: unknown) =>
  error instanceof StickerToolsError && (error.code === 'network' || error.status >= 500)

/** A sticker from a picked picture or film, without the editor. */
export async function stickerFromAsset(source: EditorSource): Promise<StickerFile> {
  const here = () => {
    if (source.video) throw new StickerFileError('bad_file')
    return prepareSticker(source)
  }
  if (!stickerToolsAvailable()) return here()
  const still = await sourceForTools(source)
  try {
    return await makeSticker(still, AS_IT_IS)
  } catch (error) {
    if (toolsAreAway(error) && !source.video) return here()
    throw error
  } finally {
    dropStill(still, source)
  }
}

/** Whether the next sticker would fail as this one did. */
export function stopsBatch(error: unknown): boolean {
  if (error instanceof StickerToolsError) return ['too_many', 'network'].includes(error.code)
  if (['VE054', 'VE058', 'not_ready'].some(code => hasDbCode(error, code))) return true
  const { message, status, statusCode } = (error ?? {}) as Record<string, unknown>
  return /row-level security|unauthorized/i.test(String(message)) || String(statusCode ?? status) === '403'
}
