/*
 * Lets a person edit a source over the whole window and hands on the finished sticker file. The
 * editor creates one edit, which the stage shows and the tools change, while the making hook turns
 * the source into a small still and runs cutting out and finishing. On finishing, the edit's
 * parameters go to the sticker tools and the resulting file to onDone. When the tools cannot be
 * had, a source may still become a sticker without edits.
 */
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { cutoutBackground, makeSticker, stickerToolsAvailable } from '@/lib/backend/sticker-tools'
import { notice } from '@/lib/dialogs'
import { useWindowSize } from '@/lib/layout'
import type { StickerFile } from '@/lib/messenger/areas/stickers'
import { useStore } from '@/lib/store'
import { AppModal } from '@/ui/kit/AppModal'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { toolFailure } from '../failures'
import { dropStill, prepareSticker, type Still } from '../files'
import type { EditorSource } from '../sources'
import { sourceForTools, toolsAreAway } from '../unedited'
import { createEdit, type Editing, STEP } from './edit'
import css from './editor.module.css'
import { Stage } from './Stage'
import { TextEntry } from './TextEntry'
import { Tools } from './Tools'

type Props = {
  /** Open while there is one. */
  source: EditorSource | null
  /**
   * Gets the file only while the editor is still open; what is finished after that is dropped.
   */
  onDone: (file: StickerFile) => void
  /**
   * Also called when the source turns out not to be showable.
   */
  onClose: () => void
}

/** Makes a sticker of a picture, GIF or film, over the whole window. */
export function StickerEditor({ source, ...rest }: Props) {
  const { myStickers } = useI18n().text
  // The modal is asked to close out here, but only Editor knows whether it is busy or has unsaved
  // changes. Editor puts its own close in here, and without a source it is null.
  const back = useRef<() => void>(null)
  // The key on the source's uri gives another source a new Editor, with a fresh edit and still.
  return (
    <AppModal
      visible={source !== null}
      animationType="slide"
      lock="keep"
      accessibilityLabel={myStickers.newTitle}
      onRequestClose={() => back.current?.()}
    >
      {source && <Editor key={source.uri} source={source} back={back} {...rest} />}
    </AppModal>
  )
}

type EditorProps = Omit<Props, 'source'> & { source: EditorSource; back: Ref<() => void> }

/** What the tools make of the edit. What was done in the editor stays, whatever becomes of it. */
function useMaking(edit: Editing, source: EditorSource, onDone: Props['onDone']) {
  const { text } = useI18n()
  // What is being done now: a cutout or the sticker itself; null when neither.
  const [busy, setBusy] = useState<'cuts' | 'makes' | null>(null)
  // False once the editor is gone, so that late results and failures go nowhere.
  const here = useRef(true)
  /** Made small once, for all that follows: a phone's photo takes 50 MB wherever it is drawn. */
  const [still, setStill] = useState<Still | null>(null)
  useEffect(() => {
    // Set again on every run, because the clean-up of the run before has made it false.
    here.current = true
    const made = sourceForTools(source)
    void made.then(each => here.current && setStill(each))
    return () => {
      here.current = false
      // Waits for the still even if it is not ready yet, so that one finished after leaving is
      // dropped too.
      void made.then(each => dropStill(each, source))
    }
  }, [source])

  // Does one job at a time, and none before the still is there. A failure is only told: the edit
  // is left as it was, so the person can try again.
  async function run<T>(as: 'cuts' | 'makes', work: () => Promise<T>, use: (made: T) => void) {
    if (busy || !still) return
    setBusy(as)
    try {
      const made = await work()
      if (here.current) use(made)
    } catch (error) {
      if (here.current) notice(toolFailure(error, text))
    }
    setBusy(null)
  }

  // Without the tools the source becomes a sticker as it is. With them the edit's parameters are
  // sent, and the still goes along only if there is no cutout to take its place.
  async function make(): Promise<StickerFile> {
    if (!stickerToolsAvailable()) return prepareSticker(source)
    const params = edit.params()
    try {
      return await makeSticker(params.cutout ? null : still, params)
    } catch (error) {
      // The plain sticker stands in only if the tools are away and nothing is lost by it: any edit
      // would be missing from it, and a film is not made this way.
      if (!toolsAreAway(error) || edit.isTouched() || source.video) throw error
      // If this fails as well, the first error is the one told.
      return prepareSticker(source).catch(() => {
        throw error
      })
    }
  }

  return {
    busy,
    still,
    // The still can be asserted, since run calls the work only when there is one.
    cutOut: () => run('cuts', () => cutoutBackground(still!), edit.useCutout),
    // A film needs the tools, so this is said at once and no job is started.
    finish() {
      if (source.video && !stickerToolsAvailable()) return notice(text.stickerEditor.offline)
      return run('makes', make, onDone)
    },
  }
}

function Editor({ source, back, onDone, onClose }: EditorProps) {
  const { common, myStickers, stickerEditor } = useI18n().text
  // The side follows the window. At 390 by 800 the smallest of 358, 368 and 440 is 358, which is
  // cut down to 352: eight cells of 44.
  const { width, height } = useWindowSize()
  // Whole cells of the ground.
  const side = 8 * Math.floor(Math.min(width - 32, 0.46 * height, 440) / 8)
  const [edit] = useState(createEdit)
  const { busy, still, cutOut, finish } = useMaking(edit, source, onDone)
  // Null while no text is typed. An id of null inside it stands for a new text.
  const [writing, write] = useState<{ id: string | null; text: string } | null>(null)
  const leave = useUnsaved(useStore(edit.state, edit.isTouched) && !busy)
  // Nothing closes the editor while the sticker is being made. During a cutout one may leave, and
  // its result is then dropped.
  const close = () => busy !== 'makes' && leave(onClose)
  // Has no dependency list, so the modal gets the close of the latest render, with the current
  // busy in it.
  useImperativeHandle(back, () => close)
  const available = stickerToolsAvailable()
  // Closes without asking about unsaved changes, as there is no picture to go on with.
  function broken() {
    notice(myStickers.badFile)
    onClose()
  }
  return (
    <div className={css.editor}>
      <header className={css.bar}>
        <Pressable className={css.cancel} hitSlop={8} disabled={busy === 'makes'} onPress={close}>
          {common.cancel}
        </Pressable>
        <Txt variant="headline" role="heading" aria-level={1}>
          {myStickers.newTitle}
        </Txt>
      </header>
      <div className={css.body}>
        <Stage {...{ edit, side }} uri={still?.uri ?? null} video={source.video} onBroken={broken}>
          {(busy || !still) && (
            <div className={css.busy} role="status">
              <Spinner size={28} />
              {busy && (busy === 'cuts' ? stickerEditor.cutting : stickerEditor.making)}
            </div>
          )}
        </Stage>
        <div className={css.zoom}>
          <IconButton
            icon="remove"
            size={40}
            accessibilityLabel={stickerEditor.zoomOut}
            onPress={() => edit.zoom(1 / STEP)}
          />
          <Pressable className={css.fit} onPress={edit.fit}>
            {stickerEditor.fit}
          </Pressable>
          <IconButton
            icon="add"
            size={40}
            accessibilityLabel={stickerEditor.zoomIn}
            onPress={() => edit.zoom(STEP)}
          />
        </div>
        <Hint edit={edit} available={available} moving={source.video || source.animated} />
        <Tools
          edit={edit}
          disabled={busy !== null}
          still={!source.video && !source.animated}
          available={available}
          onCutout={() => void cutOut()}
          onWrite={id => write({ id, text: edit.state.get().texts.find(each => each.id === id)?.text ?? '' })}
        />
      </div>
      <footer className={css.foot}>
        <PrimaryButton
          label={common.done}
          loading={busy === 'makes'}
          disabled={busy !== null}
          onPress={() => void finish()}
        />
      </footer>
      <TextEntry
        text={writing?.text ?? null}
        onDone={text => {
          edit.write(writing?.id ?? null, text)
          write(null)
        }}
      />
    </div>
  )
}

/**
 * The first that applies wins: missing tools, then the eraser, then a moving source, then the
 * general hint.
 */
function Hint({ edit, available, moving }: { edit: Editing; available: boolean; moving: boolean }) {
  const { stickerEditor: text } = useI18n().text
  const erasing = useStore(edit.state, now => now.erasing)
  const words = !available ? text.offline : erasing ? text.eraseHint : moving ? text.videoHint : text.hint
  return (
    <Txt variant="callout" tone="muted" className={css.hint}>
      {words}
    </Txt>
  )
}
