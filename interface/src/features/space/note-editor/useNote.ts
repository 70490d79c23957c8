/*
 * Opens a note for a component and turns what is pressed around its text into edits. The text view
 * reports its caret through `hold`, which remembers a block id instead of a line number, so that a
 * place can be found again after other lines have come or gone. The commands look that place up in
 * the present blocks, have a pure function work out an edit and hand it to `put`. Link, drawing
 * and photo take longer, so each keeps the place it started from.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { choose, notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { pickFiles } from '@/lib/media/pick'
import { useLeaveGuard } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'
import { newId } from '../docs/new-id'
import type { Drawing } from '../drawing/DrawingSheet'
import { DEFAULT_RATIO } from '../drawing/strokes'
import type { BlockType, NoteBlock } from '../note/blocks'
import { changeType, type Edit, insertPicture, removeBlock } from '../note/edits'
import type { TextRange } from '../note/mark-nodes'
import {
  isPicture,
  linkAt,
  type Mark,
  type MarkedText,
  normalizeUrl,
  setLink,
  toggleMark,
  unlink,
} from '../note/marks'
import type { Format, Held } from '../note-body/editor'
import type { NoteBodyHandle } from '../note-body/NoteBody'
import { useSaveOnLeave } from '../useSaveOnLeave'
import { openNote } from './open-note'
import { keepPhoto } from './photo'

const MARKS: Record<Exclude<Format, 'link'>, Mark> = { bold: '**', italic: '_' }

/** A place in the text that survives what is typed around it. */
type Spot = { id: string; range: TextRange | null }

/** The drawing that is open: that of a block, or a new one with its place. */
type Drawn = { block?: string; drawing?: Drawing; spot: Spot | null }

/** A note that is open, and everything that can be done with it. */
export function useNote(owner: string, id: string) {
  const { space, common } = useI18n().text
  const { attempt } = useAttempt()
  const tellFull = () => notice(space.saveFailed, space.saveFailedCopy)
  // Opened on the first render and kept as long as the component lives; another `owner` or `id` in
  // a later render opens no other note.
  const [note] = useState(() => openNote(owner, id))
  const body = useCallback(
    (view: NoteBodyHandle) => {
      note.view = view
      return () => {
        // The next view may already have registered when this cleanup runs, so only the view's own
        // entry is cleared.
        if (note.view === view) note.view = null
      }
    },
    [note],
  )
  // Reads the texts of the latest render, so a change of language doesn't run the effect below
  // again.
  const tell = useEffectEvent(tellFull)
  useEffect(() => {
    note.onFull = () => tell()
    // The note may have been full before anyone listened, so this is asked once by hand.
    if (note.isFull()) tell()
    return note.hold()
  }, [note])
  /** The type of the line with the caret. */
  const [type, setType] = useState<BlockType | null>(null)
  // A ref, because a moving caret shouldn't render anything; only a change of `type` does.
  const held = useRef<Spot | null>(null)
  const [stylesOpen, openStyles] = useState(false)
  const [linking, link] = useState<Spot | null>(null)
  const [drawn, draw] = useState<Drawn | null>(null)
  const [adding, add] = useState<Promise<unknown> | null>(null)

  useSaveOnLeave(owner, id, note.save)
  // Whoever goes back right after picking a photo takes it along.
  useLeaveGuard(adding && (leave => void adding.then(leave)))

  function put(edit: Edit) {
    // `changeType` gives back the same list for a picture. Then nothing has changed and only the
    // caret is passed on.
    if (edit.blocks !== note.content.get()) note.change(edit.blocks)
    if (note.view) note.view.put(edit)
    // Something that was ready only after the note had been left.
    else note.save()
  }

  // -1 without a spot, and also when its block has been removed since.
  const lineOf = (spot: Spot | null) => note.content.get().findIndex(block => block.id === spot?.id)

  function hold(now: Held | null) {
    held.current = now && { id: now.block.id, range: now.range }
    setType(now?.block.type ?? null)
  }

  /** Changes the text of one line; `change` gets what is selected there, or a caret at its end. */
  function write(spot: Spot | null, change: (text: string, selection: TextRange) => MarkedText | null) {
    const line = lineOf(spot)
    const block = note.content.get()[line]
    if (!block || isPicture(block.type)) return
    const end = block.text.length
    // A line was found, so `spot` can't be null here.
    const written = change(block.text, spot!.range ?? { start: end, end })
    if (!written || written.text === block.text) return
    haptics.select()
    const { text, selection } = written
    put({
      blocks: note.content.get().with(line, { ...block, text }),
      caret: { line, offset: selection.start },
      end: { line, offset: selection.end },
    })
  }

  function insert(spot: Spot | null, picture: Omit<NoteBlock, 'id' | 'text'>) {
    const line = lineOf(spot)
    // Without a line the picture goes to the end of the note. With a selection it goes to where
    // that begins.
    const at = line < 0 ? null : { line, offset: spot!.range?.start ?? note.content.get()[line]!.text.length }
    put(insertPicture(note.content.get(), at, { ...picture, id: newId(), text: '' }))
  }

  function remove(block: NoteBlock) {
    // Looked up by id, since lines may have moved while the question was open.
    const line = lineOf({ id: block.id, range: null })
    if (line >= 0) put(removeBlock(note.content.get(), line))
  }

  return {
    note,
    body,
    type,
    stylesOpen,
    linking,
    drawn,
    hold,
    openStyles,

    changeType(next: BlockType) {
      haptics.select()
      const found = lineOf(held.current)
      const line = found < 0 ? note.content.get().length - 1 : found
      // Without a caret the last line is changed as a whole. Pressing the type a line already has
      // takes it away only while the styles are closed.
      put(changeType(note.content.get(), line, found < 0 ? null : held.current!.range, next, !stylesOpen))
    },

    format(format: Format) {
      const spot = held.current
      if (format !== 'link') return write(spot, (text, at) => toggleMark(text, at, MARKS[format]))
      write(spot, (text, at) => {
        const found = linkAt(text, at)
        if (found) return unlink(text, found)
        // Nothing is written yet: null makes `write` stop, and `setLink` later writes at the spot
        // kept here.
        link(spot)
        return null
      })
    },

    /** Fails for what is no web address. */
    setLink(address: string) {
      const url = normalizeUrl(address)
      if (!url) throw new Error(space.linkInvalid)
      write(linking, (text, at) => setLink(text, at, url))
    },
    endLinking: () => link(null),

    /** Puts the caret away. */
    finish() {
      ;(document.activeElement as HTMLElement | null)?.blur()
      document.getSelection()?.removeAllRanges()
      hold(null)
      note.save()
    },

    async addPhoto() {
      // Taken before the picker opens, as the caret may be gone or elsewhere once it closes.
      const spot = held.current
      const [file] = (await pickFiles({ accept: 'image/*' })) ?? []
      if (!file) return
      // `insert` runs after the photo is ready and reads the blocks at that moment, so what was
      // typed meanwhile stays.
      const kept = attempt(async () => insert(spot, { type: 'image', ...(await keepPhoto(file)) }), {
        title: space.photoFailed,
      })
      const letGo = note.hold()
      add(kept)
      await kept
      letGo()
      add(null)
    },

    addDrawing: () => draw({ spot: held.current }),
    endDrawing: () => draw(null),
    setDrawing(drawing: Drawing) {
      const { block, spot } = drawn!
      draw(null)
      // A new drawing has no `block`, so nothing is found and it is inserted, unless it has no
      // strokes. If the block was removed in the meantime, the drawing is dropped.
      const line = note.content.get().findIndex(({ id }) => id === block)
      const changed = note.content.get()[line]
      if (changed)
        put({ blocks: note.content.get().with(line, { ...changed, ...drawing }), caret: { line, offset: 1 } })
      else if (!block && drawing.strokes.length) insert(spot, { type: 'drawing', ...drawing })
    },

    openPicture(block: NoteBlock) {
      haptics.tap()
      const { id, type, strokes = [], ratio = DEFAULT_RATIO } = block
      if (type === 'drawing') return draw({ block: id, drawing: { strokes, ratio }, spot: null })
      const choice = { label: space.removePhoto, danger: true, onPress: () => remove(block) }
      choose(space.addPhoto, '', [choice], common.cancel)
    },
  }
}

export type OpenNote = ReturnType<typeof useNote>
