/*
 * Runs inside a real page, where the chat list and the browser's storage can be timed. One
 * function times how a mostly unchanged answer is applied, the other how long storing chats keeps
 * the page from other work.
 */
import { readChat, writeChat } from '@/lib/messenger/cache/chats'
import { createScriptedServer } from '@/lib/messenger/scripted/server'
import { followMessenger } from '@/providers/messenger/chat-list/follow'
import { createShownList } from '@/providers/messenger/chat-list/shown-list'

/** How long the page works on an answer of 1,000 chats, one of them changed. */
export async function applyAnswer(): Promise<number> {
  const server = createScriptedServer()
  for (let i = 0; i < 1000; i++) {
    server.addChat({ id: `c${i}`, members: ['me', 'ann'], title: `Chat ${i}` })
    server.write(`c${i}`, 'ann', `Hello from ${i}`)
  }
  const api = server.connect('me')
  const rows = await api.listConversations()
  const list = createShownList()
  const followed = followMessenger(list, api, () => ({ loadFailed: '', language: 'en' }))
  // Fills the list first, so that the timed refreshes meet chats that are already there.
  await followed.refresh()

  const times: number[] = []
  for (let run = 0; run < 21; run++) {
    const answer = structuredClone(rows)
    // Goes from 2 to 22, so this chat differs from the run before every time.
    answer[500]!.unread = run + 2
    let start = 0
    // The clock starts as the answer is handed over, which leaves the cloning out.
    api.listConversations = async () => {
      start = performance.now()
      return answer
    }
    await followed.refresh()
    times.push(performance.now() - start)
  }
  followed.close()
  // The median of 21 runs.
  return times.sort((a, b) => a - b)[10]!
}

/** The longest time that the page had to wait for its turn while twelve full chats were stored. */
export async function storeChats(): Promise<number> {
  const messages = Array.from({ length: 40 }, (_, i) => ({
    id: `m${i}`,
    body: 'Words that somebody wrote. '.repeat(80),
    senderId: 'ann',
    createdAt: new Date().toISOString(),
    mine: false,
  }))
  // Each chat holds 40 bodies of 2,160 characters, about 86,000 in all.
  for (let i = 0; i < 12; i++) writeChat(`c${i}`, { messages, conversation: null })

  const { port1, port2 } = new MessageChannel()
  let last = performance.now()
  let longest = 0
  await new Promise<void>(done => {
    // The page sends itself one message after another; a long gap between two means that something
    // else held the thread. `last` is set after `readChat`, so that the look into the cache is not
    // counted.
    port1.onmessage = () => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      if (readChat('c11')) done()
      else port2.postMessage(null)
      last = performance.now()
    }
    port2.postMessage(null)
  })
  return longest
}
