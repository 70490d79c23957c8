import type { UiDictionary } from '@/i18n/dictionary'
import { notice } from '@/lib/dialogs'
import type { StickerFile, StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { createStore } from '@/lib/store'
import { dropSources, type EditorSource, pickStickerSources, STICKER_SOURCE_MAX_BYTES } from './sources'

/** `pack`: where it was begun; null: among the person's loose stickers. */
export type Step = { pack: string | null } & (
  | { name: 'rests' }
  | { name: 'edits'; source: EditorSource }
  | { name: 'saves one'; file: StickerFile; sound: StickerSoundFile | null }
  | { name: 'saves many'; sources: readonly EditorSource[] }
)

const RESTS: Step = { name: 'rests', pack: null }

/** The way from picked files to stickers. One panel has one. */
export function createFlow() {
  const step = createStore<Step>(RESTS)
  let open = true
  return {
    step,
    /** What is left behind is let go of, but for the files of a batch: it may still be running. */
    go(next: Step) {
      const last = step.get()
      if (last.name === 'edits') dropSources([last.source])
      step.set(next)
    },
    rest() {
      this.go(RESTS)
    },
    async start(pack: string | null, { stickerEditor }: UiDictionary) {
      const sources = await pickStickerSources()
      const [source] = sources
      if (!source) return
      const tooBig = sources.length === 1 && source.fileSize > STICKER_SOURCE_MAX_BYTES
      if (tooBig) notice(stickerEditor.tooBig)
      if (tooBig || !open) return dropSources(sources)
      if (sources.length > 1) this.go({ name: 'saves many', sources, pack })
      else this.go({ name: 'edits', source, pack })
    },
    /** For as long as its panel is there. */
    hold() {
      open = true
      return () => {
        open = false
        this.rest()
      }
    },
  }
}

export type Flow = ReturnType<typeof createFlow>
