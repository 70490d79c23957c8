import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { useSpaceOwner } from '../owner'
import { SheetEditor } from './SheetEditor'

export function SheetScreen() {
  const params = useParams()
  const owner = useSpaceOwner()
  const id = textOf(params.id)
  return <SheetEditor key={`${owner} ${id}`} owner={owner} id={id} chat={textOf(params.chat) || undefined} />
}
