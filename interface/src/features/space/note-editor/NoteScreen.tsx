/*
 * Shows a loading state until there is a document; its owner and id form the key, so another note
 * mounts a fresh editor.
 */
import { Loading } from '@/ui/kit/states'
import { NOTE_STYLE } from '../note/ink'
import { useDocHere } from '../useDocHere'
import { NoteEditor } from './NoteEditor'
import css from './NoteEditor.module.css'

export function NoteScreen() {
  const doc = useDocHere('note')
  if (!doc) return <Loading />
  return (
    <div className={css.ink} style={NOTE_STYLE}>
      <NoteEditor key={`${doc.owner} ${doc.id}`} {...doc} />
    </div>
  )
}
