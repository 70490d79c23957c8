import { drawWork, measureWork, type PictureWork, typeOf } from './draw'

export type Asked = { id: number; source: Blob; work: PictureWork }
/** Without a picture: this one can't be read here. */
export type Told = { id: number; picture?: Blob; width?: number; height?: number }

async function draw({ source, work }: Asked): Promise<Omit<Told, 'id'>> {
  // As it is meant to be seen: phones store photos sideways.
  const bitmap = await createImageBitmap(source, { imageOrientation: 'from-image' })
  try {
    const { width, height } = measureWork(bitmap, work)
    const canvas = new OffscreenCanvas(width, height)
    drawWork(canvas.getContext('2d')!, bitmap, bitmap, work)
    return {
      picture: await canvas.convertToBlob({ type: typeOf(work), quality: work.quality }),
      width,
      height,
    }
  } finally {
    bitmap.close()
  }
}

addEventListener('message', async ({ data }: MessageEvent<Asked>) => {
  const drawn = await draw(data).catch(() => ({}))
  postMessage({ id: data.id, ...drawn } satisfies Told)
})
