import { type CSSProperties, type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { attempt } from '@/lib/attempt'
import { haptics } from '@/lib/haptics'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import {
  fitted,
  type MarkupView,
  matrixString,
  type Rect,
  rotatedSize,
  type Size,
  type Turn,
  viewMatrix,
} from '../markup/geometry'
import { type Draft, DraftLayer, MarkupShapes } from '../markup/Layers'
import { CropSurface } from './CropSurface'
import { firstFrame, frameOf, isWhole, orientedRatio, partOf, type RatioKey } from './crop-frame'
import { DrawSurface } from './DrawSurface'
import { finishPhoto } from './finish'
import { CropPanel, DrawPanel, TopBar } from './Panels'
import css from './PhotoEditor.module.css'
import type { Mode, PhotoDraft } from './photo-draft'
import { TextLabel } from './TextLabel'
import { useMarkup } from './use-markup'
import { useWorkingCopy } from './use-working-copy'

/** Left free around the photo. */
const MARGIN = 24
const WHOLE: Rect = { x: 0, y: 0, w: 1, h: 1 }

export type PhotoEditorProps = {
  photo: PhotoDraft
  initialMode?: Mode
  doneLabel?: string
  onClose: () => void
  /** Gets the edited photo, whose address it revokes when it has no more use for it. The editor waits for it. */
  onDone: (photo: PhotoDraft) => unknown
}

type Props = PhotoEditorProps & {
  /** Undoes one level inside the editor; false: there is none. */
  back: Ref<() => boolean>
}

/** Where the stage is and how much room it has. */
function useStage() {
  const stage = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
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

/** What is cut off and how far the photo is turned. */
function useCrop() {
  const [rotation, turn] = useState<Turn>(0)
  const [ratio, setRatio] = useState<RatioKey>('free')
  const [part, setPart] = useState(WHOLE)
  return { rotation, turn, ratio, setRatio, part, setPart }
}

/** Crops and turns a photo and draws on it. The photo itself stays as it is. */
export function PhotoEditor({ photo, initialMode = 'crop', doneLabel, back, onClose, onDone }: Props) {
  const { common, photoEdit } = useI18n().text
  const working = useWorkingCopy(photo)
  const { stage, size } = useStage()
  const [mode, setMode] = useState(initialMode)
  const [busy, setBusy] = useState(false)
  const { rotation, turn, ratio, setRatio, part, setPart } = useCrop()
  const markup = useMarkup()
  const draft = useRef<Draft>(null)
  useImperativeHandle(back, () => () => busy || markup.commitEntry())

  const whole = working && rotatedSize(working.width, working.height, rotation)
  const bounds = whole && fitted(whole, size, MARGIN)
  const frame = bounds && frameOf(part, bounds)
  const changed = Boolean(bounds && frame && (rotation || !isWhole(frame, bounds)))

  /** A frame of these proportions on the photo, turned so. */
  function frameAnew(key: RatioKey, rotation: Turn) {
    const { width: w, height: h } = rotatedSize(working!.width, working!.height, rotation)
    const all = { x: 0, y: 0, w, h }
    haptics.select()
    turn(rotation)
    setRatio(key)
    setPart(partOf(firstFrame(all, orientedRatio(key, all)), all))
  }
  async function finish() {
    if (!working || !bounds || busy) return
    if (!changed && !markup.shapes.length) return photo.unsent ? onDone(photo) : onClose()
    setBusy(true)
    const edit = { uri: photo.uri, size: working, rotation, part, shapes: markup.shapes }
    let edited: PhotoDraft | undefined
    const draw = async () => {
      edited = await finishPhoto(edit)
    }
    await attempt(draw, { title: photoEdit.failed, otherwise: common.retry })
    if (edited) {
      haptics.tap()
      await onDone(edited)
    }
    setBusy(false)
  }

  const view = working && whole && bounds && viewOf(mode, { working, whole, rotation, part, bounds, size })
  return (
    <div className={css.editor}>
      <TopBar
        {...{ mode, markup, busy }}
        onReset={changed && !busy ? () => frameAnew('free', 0) : undefined}
      />
      <div ref={stage} className={css.stage} inert={busy}>
        {view && working ? (
          <Shown view={view} uri={working.uri}>
            <MarkupShapes
              shapes={markup.shapes}
              hidden={markup.hidden}
              matrix={matrixString(viewMatrix(view))}
            />
            <DraftLayer ref={draft} matrix={matrixString(viewMatrix(view))} />
          </Shown>
        ) : (
          <Spinner size={28} />
        )}
        {view && mode === 'draw' && <DrawSurface {...{ view, markup, draft }} />}
        {bounds && frame && mode === 'crop' && (
          <CropSurface
            {...{ bounds, frame }}
            ratio={orientedRatio(ratio, bounds)}
            onFrame={next => setPart(partOf(next, bounds))}
          />
        )}
      </div>
      <div className={css.panel}>
        {mode === 'crop' ? (
          <CropPanel
            ratio={ratio}
            disabled={busy || !working}
            onTurn={() => frameAnew(ratio, ((rotation + 270) % 360) as Turn)}
            onRatio={key => frameAnew(key, rotation)}
          />
        ) : (
          <DrawPanel markup={markup} />
        )}
        <div className={css.actions}>
          <Pressable className={css.word} disabled={busy} onPress={onClose}>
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

type Room = { working: Size; whole: Size; rotation: Turn; part: Rect; bounds: Rect; size: Size }

/** Crop mode shows the whole photo, draw mode what is left of it. */
function viewOf(mode: Mode, { working, whole, rotation, part, bounds, size }: Room): MarkupView {
  const { width, height } = working
  const all = { x: 0, y: 0, w: whole.width, h: whole.height }
  if (mode === 'crop') return { width, height, rotation, crop: all, box: bounds }
  const crop = frameOf(part, all)
  return { width, height, rotation, crop, box: fitted({ width: crop.w, height: crop.h }, size, MARGIN)! }
}

/** The photo as it is turned and cut, with what lies on it. */
function Shown({ view, uri, children }: { view: MarkupView; uri: string; children: React.ReactNode }) {
  const { width, height, rotation, crop, box } = view
  const turned = rotatedSize(width, height, rotation)
  const scale = box.w / crop.w
  const picture: CSSProperties = {
    width: width * scale,
    height: height * scale,
    left: (turned.width / 2 - crop.x) * scale,
    top: (turned.height / 2 - crop.y) * scale,
    rotate: `${rotation}deg`,
  }
  return (
    <div className={css.box} style={{ left: box.x, top: box.y, width: box.w, height: box.h }}>
      <img className={css.picture} style={picture} src={uri} alt="" draggable={false} />
      {children}
    </div>
  )
}

function ModeSwitch({
  mode,
  disabled,
  onMode,
}: {
  mode: Mode
  disabled: boolean
  onMode: (mode: Mode) => void
}) {
  const { photoEdit } = useI18n().text
  const modes = [
    ['crop', 'crop', photoEdit.crop],
    ['draw', 'brush', photoEdit.draw],
  ] as const
  return (
    <TabStop role="radiogroup" className={css.modes}>
      {modes.map(([each, icon, label]) => (
        <Pressable
          key={each}
          className={css.mode}
          accessibilityRole="radio"
          accessibilityLabel={label}
          aria-checked={each === mode}
          disabled={disabled}
          onPress={() => {
            if (each !== mode) haptics.select()
            onMode(each)
          }}
        >
          <Icon name={icon} size={20} />
        </Pressable>
      ))}
    </TabStop>
  )
}
