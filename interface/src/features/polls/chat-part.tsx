import { attempt } from '@/lib/attempt'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { isDraft } from '@/lib/messenger/ids'
import { canDo } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import type { ChatBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import type { BodyProps } from '@/ui/message/kinds'
import { Composing, composingIn } from './Composing'
import { pollCreator } from './creating'
import { PollBubble } from './PollBubble'

const Poll = ({ message: { poll }, sizes, onVotePoll }: BodyProps) =>
  poll && <PollBubble poll={poll} width={Math.max(220, sizes.content - 16)} onVote={onVotePoll} />

function retractVote(body: ChatBody, { id }: MessageView) {
  const retract = () => body.now().session.retractPollVote(id)
  void attempt(retract, { title: '', otherwise: body.text().common.retry })
}

function askClose(body: ChatBody, { id }: MessageView) {
  const { polls, common } = body.text()
  const close = () => body.now().session.closePoll(id)
  const onPress = () => void attempt(close, { title: '', otherwise: common.retry })
  askConfirm(
    polls.closeConfirm,
    polls.closeCopy,
    { label: polls.close, danger: true, onPress },
    common.cancel,
  )
}

const leads = ({ conversation }: ReturnType<ChatBody['now']>) =>
  conversation?.myRole === 'owner' || conversation?.myRole === 'admin'

export const part = chatPart({
  actions: body => ({
    async onVotePoll(id, choices) {
      haptics.select()
      const vote = () => body.now().session.votePoll(id, choices)
      await attempt(vote, { title: '', otherwise: body.text().polls.voteFailed })
    },
  }),
  allowed: { onVotePoll: ({ id, message }) => Boolean(message.poll) && !isDraft(id) },
  attachRows(body) {
    const { conversation, canCompose } = body.now()
    const offers = conversation && !isSavedChat(conversation) && canCompose && canDo(body.api(), 'createPoll')
    return offers ? { poll: () => composingIn(body).set(pollCreator(body)) } : {}
  },
  messageRows: ({ mine }, body) => ({
    onRetractVote: message => retractVote(body, message),
    ...((mine || leads(body.now())) && { onClosePoll: message => askClose(body, message) }),
  }),
  kinds: { poll: Poll },
  Over: Composing,
})
