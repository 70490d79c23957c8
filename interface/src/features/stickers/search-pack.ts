import type { StickerPack } from '@/lib/messenger/areas/stickers'
import { later } from '@/lib/timers'

const PATIENCE_MS = 700
/** What has come into sight stays long enough to be read. */
const SEEN_MS = 450

type Ways = {
  ask: () => Promise<StickerPack | null>
  /** It takes long. */
  onWait: () => void
  onFound: (pack: StickerPack) => void
  /** The sticker belongs to no pack. */
  onLoose: () => void
}

/** Looks for a sticker's pack; the answer gives up. */
export function searchPack({ ask, onWait, onFound, onLoose }: Ways): () => void {
  let over = false
  let readAt = 0
  let stop = later(PATIENCE_MS, () => {
    readAt = performance.now() + SEEN_MS
    onWait()
  })
  void ask()
    .catch(() => null)
    .then(pack => {
      if (over) return
      stop()
      const rest = readAt - performance.now()
      if (pack) onFound(pack)
      else if (rest <= 0) onLoose()
      else stop = later(rest, onLoose)
    })
  return () => {
    over = true
    stop()
  }
}
