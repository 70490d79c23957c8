/*
 * The photo editor itself: a stage with the photo, the tools for the current mode, and the way out
 * with or without a result. A working copy of the photo and the measured stage feed `useCrop`,
 * while `useMarkup` holds the shapes; `viewOf` combines photo, stage and crop into the view that
 * the picture, shapes and draft share. On finishing, `finishPhoto` renders a new photo from these
 * edits and `onDone` receives it.
 */
import { type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { attempt } from '@/lib/attempt'
import { haptics } from '@/lib/haptics'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { matrixString, type Size, viewMatrix } from '../markup/geometry'
import { type Draft, DraftLayer, MarkupShapes } from '../markup/Layers'
import { CropSurface } from './CropSurface'
import { DrawSurface } from './DrawSurface'
import { finishPhoto } from './finish'
import { CropPanel, DrawPanel, ModeSwitch, TopBar } from './Panels'
import css from './PhotoEditor.module.css'
import type { Mode, PhotoDraft } from './photo-draft'
import { Shown, viewOf } from './Shown'
import { TextLabel } from './TextLabel'
import { useCrop } from './use-crop'
import { useMarkup } from './use-markup'
import { useWorkingCopy } from './use-working-copy'

export type PhotoEditorProps = {
  photo: PhotoDraft
  initialMode?: Mode
  /** Only a square is left of it. */
  square?: boolean
  doneLabel?: string
  onClose: () => void
  /** Gets the edited photo, whose address it revokes when it has no more use for it. The editor waits for it. */
  onDone: (photo: PhotoDraft) => unknown
}

type Props = PhotoEditorProps & {
  /** One step back: out of the text, or out of the editor. */
  back: Ref<() => void>
}

/** Where the stage is and how much room it has. */
function useStage() {
  const stage = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  // Measures before the first paint, then follows each change of size, since the view is computed
  // from these numbers.
  useLayoutEffect(() => {
    const node = stage.current!
    const measure = () => setSize({ width: node.clientWidth, height: node.clientHeight })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(node)
    return () => observer.disconnect()
  }, [])
  return { stage, size }
}

/** Crops and turns a photo and draws on it. The photo itself stays as it is. */
export function PhotoEditor(props: Props) {
  const { photo, initialMode = 'crop', square = false, doneLabel, back, onClose, onDone } = props
  const { common, photoEdit } = useI18n().text
  const working = useWorkingCopy(photo)
  const { stage, size } = useStage()
  // The initial mode counts on mount alone; later changes of the prop have no effect.
  const [mode, setMode] = useState(initialMode)
  const [busy, setBusy] = useState(false)
  const crop = useCrop(working, size, square)
  const markup = useMarkup()
  // The handle through which `DrawSurface` previews a stroke in `DraftLayer`, past the state of
  // this component.
  const draft = useRef<Draft>(null)
  // Decides whether there is anything to render. Leaving asks a different question below: it looks
  // at `crop.touched` and also counts a text that is still open.
  const edited = crop.changed || markup.shapes.length > 0
  const leave = useUnsaved((crop.touched || markup.shapes.length > 0 || markup.entry !== null) && !busy)
  useImperativeHandle(back, () => () => {
    // Ignored while busy. If `commitEntry` answers true, that was the one step back, and the
    // editor stays open.
    if (!busy && !markup.commitEntry()) leave(onClose)
  })

  async function finish() {
    if (!working || !crop.bounds || busy) return
    // Nothing to render: an unsent photo is passed on as it is, without a new address, and one
    // that was already sent just closes the editor.
    if (!edited) return photo.unsent ? onDone(photo) : onClose()
    setBusy(true)
    const { rotation, part } = crop
    // Rendering reads the photo's own address, not that of the working copy, which contributes its
    // size.
    const edit = { uri: photo.uri, size: working, rotation, part, shapes: markup.shapes }
    // Stays undefined when rendering fails. Then `onDone` is not called, and the editor remains
    // with all its edits for another try.
    let result: PhotoDraft | undefined
    const draw = async () => {
      result = await finishPhoto(edit)
    }
    await attempt(draw, { title: photoEdit.failed, otherwise: common.retry })
    if (result) {
      haptics.tap()
      await onDone(result)
    }
    // Comes after `onDone` has been awaited, so the controls stay locked while the photo is being
    // delivered, not just while it is rendered.
    setBusy(false)
  }

  // Falsy until the working copy is there and the crop has been laid out; the spinner stands in
  // meanwhile.
  const view = working && viewOf(mode, working, size, crop)
  const matrix = view ? matrixString(viewMatrix(view)) : ''
  return (
    <div className={css.editor}>
      <TopBar {...{ mode, markup, busy }} onReset={crop.touched && !busy ? crop.reset : undefined} />
      <div ref={stage} className={css.stage} inert={busy}>
        {view && working ? (
          <Shown view={view} uri={working.uri}>
            <MarkupShapes shapes={markup.shapes} hidden={markup.hidden} matrix={matrix} />
            <DraftLayer ref={draft} matrix={matrix} />
          </Shown>
        ) : (
          <Spinner size={28} />
        )}
        {view && mode === 'draw' && <DrawSurface {...{ view, markup, draft }} />}
        {mode === 'crop' && <CropSurface crop={crop} />}
      </div>
      <div className={css.panel}>
        {mode === 'crop' ? (
          <CropPanel crop={crop} disabled={busy || !working} />
        ) : (
          <DrawPanel markup={markup} />
        )}
        <div className={css.actions}>
          <Pressable className={css.word} disabled={busy} onPress={() => leave(onClose)}>
            {common.cancel}
          </Pressable>
          <ModeSwitch mode={mode} disabled={busy || !working} onMode={setMode} />
          <Pressable className={css.done} disabled={busy || !working} onPress={() => void finish()}>
            {busy ? <Spinner /> : (doneLabel ?? common.done)}
          </Pressable>
        </div>
      </div>
      {markup.entry && <TextLabel markup={markup} />}
    </div>
  )
}
