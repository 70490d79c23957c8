/*
 * Shows the loading state until there is a doc; another doc remounts the editor.
 */
import { Loading } from '@/ui/kit/states'
import { useDocHere } from '../useDocHere'
import { SheetEditor } from './SheetEditor'

export function SheetScreen() {
  const doc = useDocHere('sheet')
  return doc ? <SheetEditor key={`${doc.owner} ${doc.id}`} {...doc} /> : <Loading />
}
