import { attempt } from '@/lib/attempt'
import { haptics } from '@/lib/haptics'
import { isDraft } from '@/lib/messenger/ids'
import type { ChatPart } from '@/ui/chat/parts'
import type { BodyProps } from '@/ui/message/kinds'
import { PollBubble } from './PollBubble'

const Poll = ({ message: { poll }, sizes, onVotePoll }: BodyProps) =>
  poll && <PollBubble poll={poll} width={Math.max(220, sizes.content - 16)} onVote={onVotePoll} />

export const part: ChatPart = {
  actions: body => ({
    async onVotePoll(id, choices) {
      haptics.select()
      const vote = () => body.now().session.votePoll(id, choices)
      await attempt(vote, { title: '', otherwise: body.text().polls.voteFailed })
    },
  }),
  allowed: { onVotePoll: ({ id, message }) => Boolean(message.poll) && !isDraft(id) },
  kinds: { poll: Poll },
}
