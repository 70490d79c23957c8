/*
 * Lets a photo be turned, cropped and captioned in a modal, then hands a finished copy to
 * `onPublish`. `Editor` first has the picked photo redrawn into a working copy; turns and crops
 * change only the small `edit` value, which `Preview` draws live and `finishPhoto` applies once on
 * publishing. Closing goes through one `cancel`, shared by the button and the modal, which asks
 * about unsaved work and is blocked during the first seconds of publishing. Each object URL made
 * on the way is revoked by the code that asked for it.
 */
import { type InputEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'
import { cutText, placeToCut } from '@/lib/text/cut'
import { later } from '@/lib/timers'
import { AppModal } from '@/ui/kit/AppModal'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { useAttempt } from '@/ui/kit/useAttempt'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import {
  ASPECTS,
  type Aspect,
  boxOf,
  type Edit,
  finishPhoto,
  openPhoto,
  quarterBack,
  type StoryPhoto,
  untouched,
} from './draft'
import css from './StoryComposer.module.css'

/**
 * Counted in UTF-16 units, as `maxLength` and `value.length` do, so one emoji can take several.
 */
const CAPTION_LENGTH = 200
/** Without a network the answer may never come. */
const PATIENCE_MS = 5000

/** The browser would fill the field up with half an emoji of several people. */
function keepWhole(event: InputEvent<TextInputElement>) {
  const { data, currentTarget: field } = event
  // Selected text is about to be replaced, so its length is free again: 198 units with 3 of them
  // selected leave room for 5.
  const chosen = (field.selectionEnd ?? 0) - (field.selectionStart ?? 0)
  const room = CAPTION_LENGTH - field.value.length + chosen
  const end = placeToCut(data, room)
  // Nothing to do when the text fits, or when the browser's own cut at `room` would fall between
  // whole characters anyway.
  if (data.length <= room || end === room) return
  event.preventDefault()
  // Goes in at the selection like typed text, so the field's usual input event updates `caption`.
  // The shortened text fits the room, so it would pass the check above if it came through here
  // again.
  document.execCommand('insertText', false, data.slice(0, end))
}

type Props = {
  onCancel: () => void
  /** What it throws is told to the person, who can try again. One that takes long can be cancelled. */
  onPublish: (photo: ShrunkPhoto, caption: string) => Promise<void>
}

/** Where a photo is turned, cut and named before it is shown as a story. Open while there is one. */
export function StoryComposer({ asset, ...rest }: Props & { asset: StoryPhoto | null }) {
  const { stories } = useI18n().text
  // `cancel` depends on state inside `Editor`, but the modal's close request arrives out here; the
  // ref carries the function up.
  const cancel = useRef<() => void>(null)
  return (
    <AppModal
      visible={asset !== null}
      animationType="slide"
      lock="keep"
      accessibilityLabel={stories.add}
      onRequestClose={() => cancel.current?.()}
    >
      {asset && <Editor key={asset.uri} asset={asset} cancelRef={cancel} {...rest} />}
    </AppModal>
  )
}

type EditorProps = Props & { asset: StoryPhoto; cancelRef: RefObject<(() => void) | null> }

/**
 * Keyed by the photo's address, so another photo starts with an empty caption and no edits.
 */
function Editor({ asset, cancelRef, onCancel, onPublish }: EditorProps) {
  const { stories, common } = useI18n().text
  const { attempt, busy } = useAttempt()
  const [photo, setPhoto] = useState<StoryPhoto | null>(null)
  const [edit, setEdit] = useState(untouched)
  const [caption, setCaption] = useState('')
  const publishing = busy !== null
  const [slow, setSlow] = useState(false)
  // Leaving is blocked while publishing until `slow` is set, after which the person may cancel an
  // upload that hangs.
  const held = publishing && !slow
  const resting = publishing || !photo

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each photo
  useEffect(() => {
    // Kept outside `open` so that the cleanup can revoke the working copy whenever it exists.
    let opened: StoryPhoto | null = null
    let closed = false
    const drop = () => opened && URL.revokeObjectURL(opened.uri)
    const open = async () => {
      // A failure after closing becomes null instead of an error, so nobody is told of it and
      // `onCancel` does not run for a photo that is already gone.
      opened = await openPhoto(asset).catch(error => {
        if (closed) return null
        throw error
      })
      // Closed while the photo was still being drawn: the cleanup found nothing to revoke then, so
      // it happens here.
      if (closed) drop()
      else setPhoto(opened)
    }
    // Without a working copy there is nothing to edit, so a failure to open ends the composer.
    void attempt(open, { title: stories.publishFailed }).then(well => well || onCancel())
    return () => {
      closed = true
      drop()
    }
  }, [asset])

  // Compared by identity: four quarter turns end at 0 again but still count as a change. A caption
  // of spaces does not.
  const leave = useUnsaved((caption.trim() !== '' || edit !== untouched) && !publishing)
  const cancel = () => {
    if (!held) leave(onCancel)
  }
  useEffect(() => {
    // Runs after every render, since `cancel` closes over the current `held` and `leave`.
    cancelRef.current = cancel
  })

  async function publish() {
    // `photo` is set here, because the publish button is disabled without it. The drawing comes
    // before the timer, so only the wait for `onPublish` uses up the patience.
    const small = await finishPhoto(photo!, edit)
    const stopWaiting = later(PATIENCE_MS, () => setSlow(true))
    try {
      await onPublish(small, cutText(caption.trim(), 0, CAPTION_LENGTH))
    } finally {
      // Runs after a failure too: `slow` goes back so that the next try blocks leaving again, and
      // the copy can be revoked because that try draws a new one.
      stopWaiting()
      setSlow(false)
      URL.revokeObjectURL(small.uri)
    }
  }

  const labels: Record<Aspect, string> = {
    original: stories.cropOriginal,
    story: '9:16',
    portrait: '4:5',
    square: '1:1',
  }
  return (
    <div className={css.composer}>
      <div className={css.top}>
        <IconButton
          icon="close"
          tone="plain"
          className={css.tool}
          accessibilityLabel={common.cancel}
          disabled={held}
          onPress={cancel}
        />
        <IconButton
          icon="reload"
          tone="plain"
          className={`${css.tool} ${css.turn}`}
          accessibilityLabel={stories.rotate}
          disabled={resting}
          onPress={() => setEdit(now => ({ ...now, turn: quarterBack(now) }))}
        />
      </div>
      <div className={css.stage} aria-busy={!photo}>
        {photo ? <Preview photo={photo} edit={edit} /> : <Spinner size={36} />}
      </div>
      <TabStop className={css.aspects} role="radiogroup">
        {(Object.keys(ASPECTS) as Aspect[]).map(aspect => (
          <Pressable
            key={aspect}
            className={css.aspect}
            accessibilityRole="radio"
            aria-checked={aspect === edit.aspect}
            disabled={resting}
            onPress={() => {
              haptics.select()
              setEdit({ ...edit, aspect })
            }}
          >
            {labels[aspect]}
          </Pressable>
        ))}
      </TabStop>
      <div className={css.foot}>
        <TextInput
          multiline
          className={css.caption}
          placeholder={stories.caption}
          maxLength={CAPTION_LENGTH}
          value={caption}
          onChangeText={setCaption}
          onBeforeInput={keepWhole}
          editable={!publishing}
        />
        <Pressable
          className={css.publish}
          accessibilityLabel={stories.publish}
          aria-busy={publishing || undefined}
          disabled={resting}
          onPress={() => void attempt(publish, { title: stories.publishFailed, mark: 'publish' })}
        >
          {publishing ? <Spinner size={20} /> : stories.publish}
        </Pressable>
      </div>
    </div>
  )
}

/** The photo as it will be, drawn from the one decoded picture: a file for each step would take megabytes each time. */
function Preview({ photo, edit }: { photo: StoryPhoto; edit: Edit }) {
  const { x, y, width, height } = boxOf(photo, edit)
  // `rotate` turns about the top left corner and swings the picture out of view; the shift,
  // applied after it, brings it back. A 4000 by 3000 photo turned by 90 lands at x from -3000 to
  // 0, so it moves right by its height of 3000.
  const moved = {
    0: '',
    90: `translate(${photo.height} 0)`,
    180: `translate(${photo.width} ${photo.height})`,
    270: `translate(0 ${photo.width})`,
  }[edit.turn]
  // The inner `svg` shows just the box and clips the rest; the outer one scales that to the stage.
  // Turned by 90 and cut square, the same photo gives a box of 3000 by 3000 at y 500.
  return (
    <svg className={css.picture} viewBox={`0 0 ${width} ${height}`} aria-hidden>
      <svg width={width} height={height} viewBox={`${x} ${y} ${width} ${height}`} aria-hidden>
        <image
          href={photo.uri}
          width={photo.width}
          height={photo.height}
          transform={`${moved} rotate(${edit.turn})`}
        />
      </svg>
    </svg>
  )
}
