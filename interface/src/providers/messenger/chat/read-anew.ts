import { accountScope } from '@/lib/messenger/account-scope'
import { addMessages, isUnsent } from '@/lib/messenger/chat-merge'
import { compareMessages } from '@/lib/messenger/message-order'
import type { MessageView } from '@/lib/messenger/records/message'
import { takeDraft } from '@/lib/messenger/send-queue'
import { later } from '@/lib/timers'
import type { Room } from './room'

/** What lies further back is read by scrolling there. */
const PAGES = 6
const RETRY_MS = 5000

/** Begins the list anew after an import, whose messages stand between and before those that are shown. */
export async function readAnew(room: Room): Promise<void> {
  const { chatId, topic, stretch } = room
  const { api } = room.around
  const stillMine = accountScope(api)
  const { messages: asked, hasNewer } = room.now()
  const sent = asked.filter(message => !isUnsent(message))
  const [oldest] = sent
  const isOver = () => !stillMine() || !room.isOpen()
  // Another reading that ended first may not have had the import's last part.
  const isOld = () => room.stretch !== stretch

  const read: MessageView[] = []
  try {
    let before = hasNewer ? sent.at(-1)?.createdAt : null
    for (let n = 0; n < PAGES; n++) {
      const page = await api.listMessages(chatId, { before, topic })
      if (isOver()) return
      if (isOld()) return readAnew(room)
      read.unshift(...page)
      if (!page[0] || !oldest || compareMessages(page[0], oldest) <= 0) break
      before = page[0].createdAt
    }
  } catch {
    later(RETRY_MS, () => !isOver() && void readAnew(room))
    return
  }

  const [first] = read
  // Older pages that are on their way would leave a gap.
  room.stretch += 1
  room.change(shown => {
    const joined = shown.filter(each => isUnsent(each) || !first || compareMessages(first, each) <= 0)
    return addMessages(joined, read, { asked, findDraft: takeDraft })
  })
  room.set({ hasOlder: true, olderFailed: false })
}
