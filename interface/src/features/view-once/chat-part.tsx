import { isDraft } from '@/lib/messenger/ids'
import type { ChatPart } from '@/ui/chat/parts'
import type { MediaProps } from '@/ui/message/kinds'
import { chooseAutoDelete, toggleProtection } from './chat-privacy'
import { Guard } from './Guard'
import { lookOnce } from './looking'
import { ViewOnceTile } from './ViewOnceTile'
import { ViewOnceViewer } from './ViewOnceViewer'

const Tile = ({ first, message, filled, sizes, onOpenViewOnce }: MediaProps) => (
  <ViewOnceTile
    kind={first.kind === 'video' ? 'video' : 'image'}
    mine={message.mine}
    width={Math.min(220, sizes.content - 40)}
    onOpen={onOpenViewOnce}
  />
)

const Over = () => (
  <>
    <ViewOnceViewer />
    <Guard />
  </>
)

export const part: ChatPart = {
  actions: body => ({ onOpenViewOnce: id => void lookOnce(body, id) }),
  allowed: {
    onOpenViewOnce: ({ id, message }) => Boolean(message.viewOnce) && !message.mine && !isDraft(id),
  },
  kinds: { viewOnce: Tile },
  chatRows: body => ({
    on: { autoDelete: () => chooseAutoDelete(body), protection: () => toggleProtection(body) },
  }),
  Over,
}
