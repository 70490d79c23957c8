/*
 * Takes picked files to stored stickers, with `flow.step` deciding what is on screen. A step that
 * edits opens the editor, whose result becomes a step that saves one; a step that saves many goes
 * to the same sheet with all its sources. One sticker is created first and given its sound
 * afterwards, while a batch runs through `makeBatch` and counts its progress. Closing either view,
 * or leaving the account, brings the flow to rest.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { stickerSoundsSupported } from '@/lib/sticker-sounds/registry'
import { useStore } from '@/lib/store'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { useMyStickers } from '@/providers/messenger/stickers'
import { stickerFailure } from '@/ui/stickers/failure'
import { makeBatch } from './batch'
import { StickerEditor } from './editor/StickerEditor'
import { makingFailure } from './failures'
import type { Flow, Step } from './flow'
import { NewStickerSheet } from './NewStickerSheet'
import { StickerSoundSheet } from './SoundSheet'
import { dropSources } from './sources'

type Props = {
  flow: Flow
  /** Where the new stickers are; null: among the loose ones. */
  onSaved: (pack: string | null) => void
}

/** The editor and the sheets between picked files and stickers. */
export function Making({ flow, onSaved }: Props) {
  const step = useStore(flow.step)
  useEffect(() => onAccountLeft(() => flow.rest()), [flow])
  return (
    <>
      <StickerEditor
        source={step.name === 'edits' ? step.source : null}
        onClose={() => flow.rest()}
        onDone={file => flow.go({ name: 'saves one', pack: step.pack, file, sound: null })}
      />
      <Saving {...{ flow, step, onSaved }} />
    </>
  )
}

function Saving({ flow, step, onSaved }: Props & { step: Step }) {
  const { text } = useI18n()
  const api = useMessenger()
  const { packs, createPack, create, setSound } = useMyStickers()
  const saveBatch = useBatch(onSaved)
  const [choosing, choose] = useState(false)
  // Both read the same step, so at most one of them is set, and the sheet shows while either is.
  const one = step.name === 'saves one' ? step : null
  const many = step.name === 'saves many' ? step : null
  // The sound is kept in the step, not in this component, so it goes when the step does. Without a
  // single sticker to save this does nothing.
  const setStepSound = (sound: StickerSoundFile | null) => one && flow.go({ ...one, sound })

  async function save(emoji: string, pack: string | null) {
    if (many) return saveBatch.run(many.sources, emoji, pack)
    if (!one) return
    // Taken before the wait, since the account may change while the sticker is being created. If
    // it did, neither the caller nor the sound request hears of it.
    const stillMine = accountScope(api)
    const { id } = await create(one.file, emoji, pack).catch(error => {
      // Thrown again in the person's language, so that whoever called `save` has words to show.
      throw new Error(stickerFailure(error, text))
    })
    if (!stillMine()) return
    onSaved(pack)
    // Not waited for: the sticker exists by now, so a sound that fails brings a notice and doesn't
    // make the saving fail.
    if (one.sound) void setSound(id, one.sound).catch(() => notice(text.stickerSound.savedWithout))
  }

  return (
    <>
      <NewStickerSheet
        visible={one !== null || many !== null}
        pictures={one ? [{ uri: one.file.uri, animated: true }] : (many?.sources ?? [])}
        batch={many !== null}
        done={saveBatch.done}
        packs={packs && packs.filter(({ mine }) => mine)}
        initialPack={step.pack}
        sound={one?.sound ?? null}
        onSound={
          stickerSoundsSupported()
            ? change => (change === 'choose' ? choose(true) : setStepSound(null))
            : undefined
        }
        onCreatePack={createPack}
        onSave={save}
        onClose={() => {
          if (many) dropSources(many.sources)
          flow.rest()
        }}
      />
      <StickerSoundSheet
        visible={choosing && one !== null}
        current={Boolean(one?.sound)}
        onSave={setStepSound}
        onClose={() => choose(false)}
      />
    </>
  )
}

/** A batch goes on when the panel closes, and says how it ended. */
function useBatch(onSaved: Props['onSaved']) {
  const { text, fill } = useI18n()
  const api = useMessenger()
  const { create } = useMyStickers()
  const [done, setDone] = useState(0)
  // A ref, because `run` reads it after long waits, when a state value would still be the one from
  // its start.
  const here = useRef(true)
  useEffect(() => {
    // Set again here, as React's strict mode runs the cleanup once and then the effect anew, which
    // would leave it false.
    here.current = true
    return () => {
      here.current = false
    }
  }, [])

  async function run(...[sources, emoji, pack]: [Parameters<typeof makeBatch>[0], string, string | null]) {
    setDone(0)
    const ended = await makeBatch(sources, {
      stillMine: accountScope(api),
      store: file => create(file, emoji, pack),
      onProgress: setDone,
    })
    if (!ended) return
    const { saved, failure } = ended
    // With 3 of 5 saved, the caller is told of the pack and a notice gives the count and the
    // cause. With all 5 saved, a toast appears only if this view is gone; otherwise `onSaved` is
    // the only sign. With none saved, only the notice comes.
    const count = sources.length
    const result = fill(text.myStickers.batchPartly, { done: saved, count })
    if (saved && here.current) onSaved(pack)
    if (saved < count) notice(result, makingFailure(failure, text))
    else if (!here.current) showToast({ text: result })
  }
  return { done, run }
}
