import { useEffect, useState } from 'react'
import { whenAnswered } from '@/lib/timers'
import { drawPicture } from './picture'

const SIDE = 320
const MOST = 200

/** Small copies of pictures by the picture's address, the latest last. */
const copies = new Map<string, Promise<string>>()

/** A phone's photo takes 50 MB wherever it is drawn, however small; its copy takes nothing. */
function smallCopy(address: string): Promise<string> {
  const known = copies.get(address)
  if (known) return known
  const copy = drawPicture(address, { side: SIDE, quality: 0.8 }).then(
    ({ blob }) => URL.createObjectURL(blob),
    () => address,
  )
  copies.set(address, copy)
  const [oldest] = copies
  if (copies.size > MOST && oldest) {
    copies.delete(oldest[0])
    void oldest[1].then(url => {
      if (url !== oldest[0]) URL.revokeObjectURL(url)
    })
  }
  return copy
}

/** Null until the copy is there. */
export function useSmallCopy(address: string | undefined): string | null {
  const [copy, show] = useState<{ of: string; url: string } | null>(null)
  useEffect(() => {
    if (address) return whenAnswered(smallCopy(address), url => show({ of: address, url }))
  }, [address])
  return copy && copy.of === address ? copy.url : null
}
