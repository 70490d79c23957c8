import { request } from '@/lib/net/request'
import { later } from '@/lib/timers'
import { drawWork, measureWork, type PictureWork, typeOf } from './draw'
import type { Asked, Told } from './picture-worker'

export type Drawn = { blob: Blob; width: number; height: number }

/** An image as its element shows it, upright; null when it can't. */
export async function openImage(address: string): Promise<HTMLImageElement | null> {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  const known = new Promise<boolean>(done => {
    image.onload = () => done(image.naturalWidth > 0)
    image.onerror = () => done(false)
  })
  image.src = address
  return (await known) ? image : null
}

const SILENT_MS = 30_000

let worker: Worker | null | undefined
let asked = 0

/** Null where pages have no such workers. */
function startWorker(): Worker | null {
  try {
    return new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' })
  } catch {
    return null
  }
}

function drawAside(source: Blob, work: PictureWork): Promise<Drawn | null> {
  if (worker === undefined) worker = startWorker()
  const aside = worker
  if (!aside) return Promise.resolve(null)
  const id = ++asked
  return new Promise(done => {
    const over = new AbortController()
    const end = (drawn: Drawn | null) => {
      over.abort()
      stopWaiting()
      done(drawn)
    }
    const hear = ({ data }: MessageEvent<Told>) => {
      if (data.id !== id) return
      const { picture, width, height } = data
      end(picture && width && height ? { blob: picture, width, height } : null)
    }
    // It may have run out of memory, or never have loaded: the next picture gets a new one.
    const fail = () => {
      aside.terminate()
      if (worker === aside) worker = undefined
      end(null)
    }
    const stopWaiting = later(SILENT_MS, fail)
    aside.addEventListener('message', hear, { signal: over.signal })
    aside.addEventListener('error', fail, { signal: over.signal })
    aside.postMessage({ id, source, work } satisfies Asked)
  })
}

/** For what a worker can't read: drawings in lines, and pictures that are partly damaged. */
async function drawHere(source: Blob, work: PictureWork): Promise<Drawn | null> {
  const address = URL.createObjectURL(source)
  try {
    const image = await openImage(address)
    if (!image) return null
    const size = { width: image.naturalWidth, height: image.naturalHeight }
    const canvas = Object.assign(document.createElement('canvas'), measureWork(size, work))
    drawWork(canvas.getContext('2d')!, image, size, work)
    const { width, height } = canvas
    const blob = await new Promise<Blob | null>(done => canvas.toBlob(done, typeOf(work), work.quality))
    return blob && { blob, width, height }
  } finally {
    URL.revokeObjectURL(address)
  }
}

let line: Promise<unknown> = Promise.resolve()

/**
 * Turns, crops and scales a picture, away from the page's thread. One at a time: a phone's photo takes
 * 50 MB once it is unpacked. Fails when the picture can't be read.
 */
export function drawPicture(source: Blob | string, work: PictureWork): Promise<Drawn> {
  const run = line.then(async () => {
    const blob = typeof source === 'string' ? await (await request(source)).blob() : source
    const drawn = (await drawAside(blob, work)) ?? (await drawHere(blob, work))
    if (!drawn) throw new Error('picture_unreadable')
    return drawn
  })
  line = run.catch(() => {})
  return run
}
