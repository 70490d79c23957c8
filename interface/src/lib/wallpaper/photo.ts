const SHARP = { width: 1280, quality: 0.7 }
const BLURRED = { width: 180, quality: 0.85, radius: 10, rounds: 3 }
const unreadable = () =>
  Object.assign(new Error('Не удалось прочитать изображение'), { code: 'picture_unreadable' })

async function load(uri: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = uri
  await image.decode().catch(() => {
    throw unreadable()
  })
  return image
}

/** As wide as asked, also when it was smaller. */
function draw(image: HTMLImageElement, width: number) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = Math.max(1, Math.round((image.naturalHeight / image.naturalWidth) * width))
  const context = canvas.getContext('2d')
  if (!context) throw unreadable()
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return { canvas, context }
}

function write(canvas: HTMLCanvasElement, quality: number): string {
  const uri = canvas.toDataURL('image/jpeg', quality)
  // A canvas that can't be written gives an empty address.
  if (!uri.startsWith('data:image/jpeg')) throw unreadable()
  return uri
}

/** A copy of the photo that a wallpaper can hold. */
export async function keepPhoto(uri: string): Promise<string> {
  return write(draw(await load(uri), SHARP.width).canvas, SHARP.quality)
}

type Pixels = { data: Uint8ClampedArray; width: number; height: number }

/** Each of `length` pixels, `step` apart, becomes the mean of those around it; beyond the ends the last one counts. */
function blurLine(data: Uint8ClampedArray, start: number, step: number, length: number, radius: number) {
  const line = new Uint8ClampedArray(length)
  const at = (place: number) => line[Math.min(Math.max(place, 0), length - 1)]!
  for (let channel = 0; channel < 3; channel++) {
    for (let place = 0; place < length; place++) line[place] = data[start + place * step + channel]!
    let sum = 0
    for (let place = -radius; place <= radius; place++) sum += at(place)
    for (let place = 0; place < length; place++) {
      data[start + place * step + channel] = sum / (2 * radius + 1)
      sum += at(place + radius + 1) - at(place - radius)
    }
  }
}

/** Softens a picture in place and leaves its transparency as it is. */
export function blurPixels({ data, width, height }: Pixels, radius: number, rounds: number) {
  for (let round = 0; round < rounds; round++) {
    for (let y = 0; y < height; y++) blurLine(data, y * width * 4, 4, width, radius)
    for (let x = 0; x < width; x++) blurLine(data, x * 4, width * 4, height, radius)
  }
}

async function blurredCopy(sharp: string): Promise<string> {
  const { canvas, context } = draw(await load(sharp), BLURRED.width)
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
  blurPixels(pixels, BLURRED.radius, BLURRED.rounds)
  context.putImageData(pixels, 0, 0)
  return write(canvas, BLURRED.quality)
}

/** Both copies, to choose between. They are stored as they are. */
export async function preparePhoto(uri: string): Promise<{ sharp: string; blurred: string }> {
  const sharp = await keepPhoto(uri)
  return { sharp, blurred: await blurredCopy(sharp) }
}
