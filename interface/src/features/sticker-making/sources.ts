/*
 * Lets the person pick files and describes each as a source with an object URL. Whoever gets the
 * sources owns those URLs and has to hand them to `dropSources`, or the page keeps the files'
 * data.
 */
import { pickFiles } from '@/lib/media/pick'

/** A picked picture, GIF or film that is to become a sticker. */
export type EditorSource = {
  /** Of the page's own, until `dropSources`. */
  uri: string
  mime: string | null
  video: boolean
  animated: boolean
  fileSize: number
}

export const STICKER_SOURCE_MAX_BYTES = 25 * 1024 * 1024
export const STICKER_BATCH_MAX = 30

export function editorSourceOf(file: File): EditorSource {
  const { type, name, size } = file
  const video = type.startsWith('video/')
  return {
    uri: URL.createObjectURL(file),
    mime: type || null,
    video,
    animated: !video && (type === 'image/gif' || /\.gif$/i.test(name)),
    fileSize: size,
  }
}

export async function pickStickerSources(): Promise<EditorSource[]> {
  const files = (await pickFiles({ accept: 'image/*,video/*', multiple: true })) ?? []
  // Cut before the URLs are made, so files beyond the thirtieth leave none behind.
  return files.slice(0, STICKER_BATCH_MAX).map(editorSourceOf)
}

export function dropSources(sources: readonly EditorSource[]) {
  for (const { uri } of sources) URL.revokeObjectURL(uri)
}
