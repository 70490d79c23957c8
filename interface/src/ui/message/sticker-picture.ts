import { useEffect, useState } from 'react'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
import { onNetworkBack } from '@/lib/net-wake'

/** Whether a sticker has a picture to show. One that didn't load is tried again when the network is back. */
export function useStickerPicture(id?: string | null) {
  const source = id ? stickerSource(id) : undefined
  const [broken, setBroken] = useState<string>()
  useEffect(() => (broken ? onNetworkBack(() => setBroken(undefined)) : undefined), [broken])
  return { loads: source !== undefined && source !== broken, onError: () => setBroken(source) }
}
