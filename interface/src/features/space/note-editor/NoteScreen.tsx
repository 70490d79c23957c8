import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { Loading } from '@/ui/kit/states'
import { NOTE_STYLE } from '../note/ink'
import { useOwnerAwaited, useSpaceOwner } from '../owner'
import { NoteEditor } from './NoteEditor'
import css from './NoteEditor.module.css'

export function NoteScreen() {
  const params = useParams()
  const owner = useSpaceOwner()
  const id = textOf(params.id)
  if (useOwnerAwaited()) return <Loading />
  return (
    <div className={css.ink} style={NOTE_STYLE}>
      <NoteEditor key={`${owner} ${id}`} owner={owner} id={id} chat={textOf(params.chat) || undefined} />
    </div>
  )
}
