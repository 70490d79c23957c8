import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { lazySheet } from '@/ui/kit/lazy-view'
import { createFlow } from './flow'

// One's own stickers: from picked pictures, GIFs and films by way of an editor, or many at once, and with a sound.
// The way there is a `createFlow`, what one does in the editor a `createEdit`, whose views each draw one layer. The
// sticker tools of the server draw the sticker anew from it: whoever changes how holes or outlines look changes it
// there too.

const Making = lazySheet(
  async () => (await import('./Making')).Making,
  ({ flow }) => flow.step.get().name !== 'rests' && (() => flow.rest()),
)
/** Gives a sticker a sound. */
export const StickerSoundSheet = lazySheet(async () => (await import('./SoundSheet')).StickerSoundSheet)

/** `make` lets the person pick what becomes stickers; `view` stands wherever that is offered. */
export function useStickerMaking(onSaved: (pack: string | null) => void) {
  const { text } = useI18n()
  const [flow] = useState(createFlow)
  const [used, use] = useState(false)
  const idle = useStore(flow.step, ({ name }) => name === 'rests')
  if (!idle && !used) use(true)
  useEffect(() => flow.hold(), [flow])
  return {
    make: (pack: string | null) => void flow.start(pack, text),
    view: used && <Making flow={flow} onSaved={onSaved} />,
  }
}
