import { useEffect, useState } from 'react'
import { config } from '@/lib/config'
import { whenAnswered } from '@/lib/timers'

export type LibraryAsset = { id: string; uri: string; width: number; height: number }

const DEMO_PICTURES = 14
const DEMO_SIDE = 1200

/** No browser shows a page the device's photos, so only the demo has some. */
async function listPictures(): Promise<LibraryAsset[]> {
  if (config.backendUrl) return []
  const { demoPictures } = await import('@/providers/messenger/local/core/pictures')
  const pictures = Object.values(demoPictures)
  return Array.from({ length: DEMO_PICTURES }, (_, n) => ({
    id: `demo-${n}`,
    uri: pictures[n % pictures.length]!,
    width: DEMO_SIDE,
    height: DEMO_SIDE,
  }))
}

/** Null until they are known. */
export function useLibrary(): readonly LibraryAsset[] | null {
  const [pictures, show] = useState<readonly LibraryAsset[] | null>(config.backendUrl ? [] : null)
  useEffect(() => whenAnswered(listPictures(), show, () => show([])), [])
  return pictures
}
