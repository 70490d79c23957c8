import { haptics } from '@/lib/haptics'
import type { PollDraft } from '@/lib/messenger/areas/polls'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { serverNowIso } from '@/lib/server-time'
import type { ChatBody } from '@/ui/chat/chat-body'

const isOf =
  ({ question, options }: PollDraft) =>
  ({ mine, poll }: MessageView) =>
    mine && poll?.question === question && poll.options.join('\n') === options.join('\n')

/** The time of the newest message that the server has. */
function newestTime(body: ChatBody): string | null {
  const { messages, hasNewer } = body.now().session
  if (hasNewer) return serverNowIso()
  return messages.findLast(({ id }) => !isDraft(id))?.createdAt ?? null
}

/**
 * What creates the one poll that is being written. A try whose answer was lost may have created it: it is looked for
 * before anybody is told of a failure, and before the next try.
 */
export function pollCreator(body: ChatBody) {
  const after = newestTime(body)
  let tried = false
  const hasCome = async (draft: PollDraft) =>
    (await body.api().listMessages(body.id, { after })).some(isOf(draft))

  async function send(draft: PollDraft) {
    if (tried && (await hasCome(draft))) return
    tried = true
    const { session, reply } = body.now()
    try {
      await session.sendPoll(draft, reply?.id ?? null)
    } catch (error) {
      if (!(await hasCome(draft).catch(() => false))) throw error
    }
  }
  return async (draft: PollDraft) => {
    await send(draft)
    body.takeReply()
    haptics.tap()
    body.scrollToNewest()
  }
}
