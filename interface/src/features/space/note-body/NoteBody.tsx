import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { worksWithoutFinger } from '@/lib/last-press'
import type { Blocks } from '../note/blocks'
import type { Edit } from '../note/edits'
import { type Body, createBody } from './body'
import type { Options } from './editor'
import css from './NoteBody.module.css'

export type NoteBodyHandle = {
  put: (edit: Edit) => void
  /** Shows what another tab has saved. */
  follow: (blocks: Blocks) => void
}

/** `blocks` is what it begins with; later changes come by `put`. */
type Props = Omit<Options, 'words'> & { ref: Ref<NoteBodyHandle> }

/** The text of a note, to write in. A key stroke draws nothing of it by React. */
export function NoteBody({ blocks, ref, ...on }: Props) {
  const { space } = useI18n().text
  const root = useRef<HTMLDivElement>(null)
  const body = useRef<Body>(null)
  const words = useEffectEvent(() => ({
    photo: space.addPhoto,
    drawing: space.drawingEdit,
    emptyDrawing: space.drawingEmpty,
  }))
  const onBlocks = useEffectEvent(on.onBlocks)
  const onHold = useEffectEvent(on.onHold)
  const onFormat = useEffectEvent(on.onFormat)
  const onPicture = useEffectEvent(on.onPicture)
  const first = useRef(blocks)
  useEffect(() => {
    const made = createBody(root.current!, {
      blocks: first.current,
      words: () => words(),
      onBlocks: next => {
        first.current = next
        onBlocks(next)
      },
      onHold: held => onHold(held),
      onFormat: format => onFormat(format),
      onPicture: block => onPicture(block),
    })
    body.current = made
    // A new note waits for its first words.
    if (root.current!.hasAttribute('data-empty') && worksWithoutFinger()) made.focus()
    return made.end
  }, [])
  useImperativeHandle(
    ref,
    () => ({ put: edit => body.current?.put(edit), follow: blocks => body.current?.follow(blocks) }),
    [],
  )
  return (
    <div className={css.paper}>
      {/* biome-ignore lint/a11y/useSemanticElements: no input holds lists and pictures */}
      <div
        ref={root}
        className={css.body}
        contentEditable
        suppressContentEditableWarning
        role="textbox"
        aria-multiline
        aria-label={space.placeholderText}
        tabIndex={0}
        spellCheck
      />
      <div className={css.placeholder} aria-hidden>
        {space.placeholderTitle}
      </div>
    </div>
  )
}
