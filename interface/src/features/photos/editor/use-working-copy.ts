import { useEffect, useState } from 'react'
import { drawPicture } from '@/lib/media/picture'
import { measurePhoto } from '@/lib/media/shrink'
import type { PhotoDraft } from './photo-draft'

/** A phone's photo is too much to turn and to draw on. */
const SHOWN_SIDE = 1600

/** What the editor shows: a smaller copy, with the size of the photo itself. Null until it is there. */
export function useWorkingCopy({ uri, width, height }: PhotoDraft): PhotoDraft | null {
  const [working, setWorking] = useState<PhotoDraft | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the given size only stands in for the real one
  useEffect(() => {
    let gone = false
    let copy: string | null = null
    async function prepare() {
      const size = await measurePhoto(uri)
      if (!size.width) return setWorking({ uri, width: width || 1, height: height || 1 })
      const small =
        Math.max(size.width, size.height) > SHOWN_SIDE &&
        (await drawPicture(uri, { side: SHOWN_SIDE, quality: 0.85 }).catch(() => null))
      if (gone) return
      if (small) copy = URL.createObjectURL(small.blob)
      setWorking({ uri: copy ?? uri, ...size })
    }
    void prepare()
    return () => {
      gone = true
      if (copy) URL.revokeObjectURL(copy)
    }
  }, [uri])
  return working
}
