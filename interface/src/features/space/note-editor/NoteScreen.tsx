import type { CSSProperties } from 'react'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { useSpaceOwner } from '../owner'
import { NoteEditor } from './NoteEditor'
import css from './NoteEditor.module.css'

const NOTE_INK = '#C98A1B'

export function NoteScreen() {
  const params = useParams()
  const owner = useSpaceOwner()
  const id = textOf(params.id)
  return (
    <div className={css.ink} style={{ '--note-ink': NOTE_INK } as CSSProperties}>
      <NoteEditor key={`${owner} ${id}`} owner={owner} id={id} chat={textOf(params.chat) || undefined} />
    </div>
  )
}
