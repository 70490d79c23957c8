import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { PlainChat } from '@/ui/chat/PlainChat'

export default function Chat() {
  return <PlainChat id={textOf(useParams().id)} />
}
