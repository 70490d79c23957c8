import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { Loading } from '@/ui/kit/states'
import { useOwnerAwaited, useSpaceOwner } from '../owner'
import { SheetEditor } from './SheetEditor'

export function SheetScreen() {
  const params = useParams()
  const owner = useSpaceOwner()
  const id = textOf(params.id)
  if (useOwnerAwaited()) return <Loading />
  return <SheetEditor key={`${owner} ${id}`} owner={owner} id={id} chat={textOf(params.chat) || undefined} />
}
