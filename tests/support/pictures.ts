/*
 * Makes photos in the page, drops them on it and reads back which of them a message shows. They
 * travel between page and test as base64, since `page.evaluate` serialises what it passes and a
 * `File` would not survive that. The hue carries the number: `coloured` paints picture n in n × 25
 * degrees, and `seenIn` divides the hue it finds by 25.
 */
import type { Page } from 'playwright-core'

type Picture = { name: string; type: string; base64: string }

/** Pictures of one colour each, 25 degrees of hue apart, so that their pixels tell which is which. */
export const coloured = (page: Page, count: number, width = 400, height = 300): Promise<Picture[]> =>
  page.evaluate(
    async ([count, width, height]) => {
      const pictures: Picture[] = []
      for (let n = 1; n <= count!; n++) {
        const canvas = new OffscreenCanvas(width!, height!)
        const context = canvas.getContext('2d')!
        // Numbers are distinct up to 14, at 350 degrees; 15 would come round to 15 degrees and be
        // read as 1.
        context.fillStyle = `hsl(${n * 25} 100% 50%)`
        context.fillRect(0, 0, width!, height!)
        const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())
        let raw = ''
        for (const byte of bytes) raw += String.fromCharCode(byte)
        pictures.push({ name: `${n}.jpg`, type: 'image/jpeg', base64: btoa(raw) })
      }
      return pictures
    },
    [count, width, height],
  )

export const dropFiles = (page: Page, files: Picture[]) =>
  page.evaluate(files => {
    const dataTransfer = new DataTransfer()
    for (const { name, type, base64 } of files) {
      const bytes = Uint8Array.from(atob(base64), letter => letter.charCodeAt(0))
      dataTransfer.items.add(new File([bytes], name, { type }))
    }
    const event = { bubbles: true, cancelable: true, dataTransfer }
    for (const name of ['dragover', 'drop']) document.body.dispatchEvent(new DragEvent(name, event))
  }, files)

/** What stands in a message's photos: their number by colour, and their size. */
export const seenIn = (page: Page, message: number) =>
  page
    .locator('article')
    .nth(message)
    .locator('img')
    .evaluateAll(async images => {
      const seen: { number: number; width: number; height: number; corner: number[] }[] = []
      for (const image of images as HTMLImageElement[]) {
        // Decoded from the image's own data, so width and height are those of the file, not of its
        // place on the screen.
        const bitmap = await createImageBitmap(await (await fetch(image.src)).blob())
        const { width, height } = bitmap
        const context = new OffscreenCanvas(width, height).getContext('2d')!
        context.drawImage(bitmap, 0, 0)
        const [r, g, b] = [...context.getImageData(width / 2, height / 2, 1, 1).data].map(part => part / 255)
        const most = Math.max(r!, g!, b!)
        const span = most - Math.min(r!, g!, b!)
        // In sixths of the circle, counted from the strongest channel. Picture 2 is about (255,
        // 212, 0): 212 / 255 = 0.83, times 60 is 50 degrees, and 50 / 25 = 2. Rounding absorbs
        // small shifts from JPEG; a grey pixel has no span and gives NaN.
        const hue = most === r ? (g! - b!) / span : most === g ? 2 + (b! - r!) / span : 4 + (r! - g!) / span
        const corner = [...context.getImageData(2, 2, 1, 1).data].slice(0, 3)
        seen.push({ number: Math.round(((hue * 60 + 360) % 360) / 25), width, height, corner })
      }
      return seen
    })
