import { accountScope } from '@/lib/messenger/account-scope'
import { refreshMessages } from '@/lib/messenger/chat-merge'
import type { MessageView } from '@/lib/messenger/records/message'
import { later } from '@/lib/timers'
import type { Room } from './room'
import { keepingMine } from './turns'

/** A chat has several channels, and they join one after the other. */
const JOINING_MS = 300
const RETRY_MS = 2500
const LOOKS = 3

type Messages = readonly MessageView[]

/** Whether somebody has reacted or voted since. */
function wasCounted(before: Messages, now: Messages) {
  const old = new Map(before.map(message => [message.id, message]))
  return now.some(({ id, reactions, poll }) => {
    const message = old.get(id)
    return message && (message.reactions !== reactions || message.poll !== poll)
  })
}

/**
 * Reads the newest messages once more when a live channel has joined late: nobody was told of the reactions and votes
 * given since the first picture was read.
 */
export function createSecondLook(room: Room, firstPicture: Promise<boolean>) {
  const { chatId, topic } = room
  const { api } = room.around
  const stillMine = accountScope(api)
  let looks = LOOKS
  let ended = false
  let stopWaiting = () => {}
  const isOver = () => ended || !stillMine() || room.now().hasNewer

  async function look() {
    if (!(await firstPicture) || isOver()) return
    const { messages: asked } = room.now()
    const keepMine = keepingMine(room)
    const answer = await api.listMessages(chatId, { topic, quiet: true }).catch(() => null)
    if (isOver()) return
    if (!answer) return wait(RETRY_MS)
    const page = keepMine(answer)
    // A count that was heard meanwhile stays, and may lack what the page knows.
    const unsure = page !== answer || wasCounted(asked, room.now().messages)
    // What came or went is the catch-up's.
    room.change(shown => refreshMessages(shown, page, asked))
    looks -= 1
    if (unsure && looks > 0) wait(JOINING_MS)
  }

  function wait(ms: number) {
    stopWaiting()
    stopWaiting = later(ms, look)
  }

  return {
    wish: () => wait(JOINING_MS),
    stop() {
      ended = true
      stopWaiting()
    },
  }
}
