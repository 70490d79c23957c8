import { accountScope } from '@/lib/messenger/account-scope'
import { chatDiag, diagIds } from '@/lib/messenger/chat-diag'
import { isUnsent } from '@/lib/messenger/chat-merge'
import { markReadUpTo } from '@/lib/messenger/message-list'
import { CHAT_CACHE } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { onNetworkBack } from '@/lib/net-wake'
import { momentNow } from '@/lib/server-time'
import { every, later, passedSince, pause } from '@/lib/timers'
import type { CatchUp } from './catch-up'
import { holdConversation, refreshQuietly } from './conversation'
import { createPages } from './pages'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'
import { createSecondLook } from './second-look'
import { FULL_PAGE, leaveStretch, letGoOldest, showNewest, showOldStretch } from './stretch'
import { keepingMine } from './turns'

/** So many after the wanted message: there are more. */
const FULL_SIDE = 150
const RETRY_MS = 2500
const REFRESH_MS = 30_000
const OLDER_WAIT_MS = 1500

type Messages = readonly MessageView[]

/** What was shown when the page was asked for, when that was, and around which message it is to stand. */
type Request = { asked: Messages; askedAt: number; around: string | null }

/** Loads the chat's messages: the newest, or those around an old one. */
export function createHistory(
  room: Room,
  reads: ReadMarks,
  catchUp: CatchUp,
  listen: (missed: () => void) => () => void,
) {
  const { chatId, topic, key } = room
  let retried = false
  let hadMessages = false
  let refilledAt = 0
  let stopLoad: (() => void) | null = null
  let enteredAt = room.around.focusId
  /** The message around which the list was begun. */
  let standsAround: string | null = null
  const pages = createPages(room, reload)

  function apply(page: Messages, { asked, askedAt, around }: Request, peerReadAt?: string | null) {
    const place = page.findIndex(({ id }) => id === around)
    // It has been deleted.
    if (around && place < 0) return room.around.leaveFocus()
    standsAround = around ?? standsAround
    retried = false
    chatDiag('history:apply', chatId, { n: page.length, last: diagIds(page) })
    const answer = { page: peerReadAt ? markReadUpTo(page, peerReadAt) : page, asked, askedAt }
    if (around && page.length - 1 - place >= FULL_SIDE) showOldStretch(room, answer)
    else showNewest(room, answer)
    room.set({ loading: false, failed: false })
  }

  /** With more unread messages than a page has, reading would begin in the middle of them. */
  async function withUnread(page: Messages, readAt: string | null): Promise<Messages> {
    const isUnread = ({ createdAt }: MessageView) => Date.parse(createdAt) > Date.parse(readAt ?? '')
    const [oldest] = page
    const theirs = page.find(({ mine, imported }) => !mine && !imported)
    if (page.length < FULL_PAGE || !theirs || !isUnread(oldest!) || !isUnread(theirs)) return page
    const older = room.around.api.listMessages(chatId, { before: oldest!.createdAt, topic })
    // Nobody waits long for it: the newest are there.
    const late = pause(OLDER_WAIT_MS).then((): Messages => [])
    return [...(await Promise.race([older.catch(() => []), late])), ...page]
  }

  /** One load, with the live changes that follow it. The answer ends both. */
  function load(): () => void {
    const { api, focusId } = room.around
    const stillMine = accountScope(api)
    reads.enter()
    if (api.placeholder || !stillMine()) return () => {}

    let current = true
    const wanted = () => current && stillMine()
    const askedAt = momentNow()
    const { messages: asked, conversation: held } = room.now()
    const keepMine = keepingMine(room)
    const isFirst = !held && topic === undefined && !focusId
    const marksLater = !reads.isOn()
    const around = focusId === standsAround ? null : focusId
    if (!CHAT_CACHE.has(key) && !room.seeded) room.set({ loading: true })

    const readAt = api.myReadAt(chatId).catch(() => null)
    // Undefined: it could not be asked. Null: there is no such chat.
    const answer = api.getConversation(chatId, { strict: true }).catch(() => undefined)
    // Whoever reads an old stretch keeps it.
    const stays = room.now().hasNewer && !around
    const page = stays ? null : api.listMessages(chatId, { around, topic })
    if (stays) void catchUp.run(true)
    chatDiag('history:ask', chatId, { focus: focusId !== null })
    reads.enter(readAt)

    /** Answers whether there is something to be shown. */
    async function take() {
      const loaded = await Promise.all([page, readAt, isFirst && answer]).catch(() => null)
      if (!wanted()) return false
      if (!loaded) return fail()
      const [newest, myReadAt, first] = loaded
      const messages = newest && !around ? await withUnread(newest, myReadAt) : newest
      if (!wanted()) return false
      const known = isFirst ? first || undefined : room.now().conversation
      if (messages) apply(keepMine(messages), { asked, askedAt: askedAt(), around }, known?.peerReadAt)
      room.set({ entryReadAt: myReadAt ?? known?.myReadAt ?? null })

      // Without a wait where it has come already, or the chat would be drawn twice.
      const conversation = first === false ? await answer : first
      if (!wanted()) return false
      if (conversation) {
        holdConversation(room, conversation, myReadAt)
        room.set({ entryReadAt: myReadAt ?? conversation.myReadAt ?? null })
      }
      // What is still to be sent there doesn't keep it.
      if (conversation || messages?.length) room.set({ missingFor: null })
      else if (conversation === null) room.set({ missingFor: api })
      if (marksLater) reads.due()
      return true
    }

    let stopRetry = () => {}
    function fail() {
      // A chat whose messages are unknown must not look empty meanwhile.
      room.set({ loading: !retried && !room.now().messages.length, failed: retried })
      // Without a message nothing would ask for what was missed.
      stopRetry = retried ? onNetworkBack(reload) : later(RETRY_MS, reload)
      retried = true
      return false
    }

    async function refresh() {
      const wasOn = reads.isOn()
      await refreshQuietly(room)
      if (wanted() && !wasOn) reads.due()
    }

    const secondLook = createSecondLook(room, take())
    const stops = [listen(secondLook.wish), secondLook.stop, every(REFRESH_MS, refresh), refill()]
    reads.due(true)
    return () => {
      current = false
      stopRetry()
      for (const stop of stops) stop()
    }
  }

  /** Whoever is banned takes all that is loaded along: what stands before it is no beginning. */
  function refill(): () => void {
    let stopWaiting = () => {}
    const stop = room.state.subscribe(() => {
      const { messages, hasOlder, hasNewer, loading, failed } = room.now()
      if (messages.some(message => !isUnsent(message))) hadMessages = true
      else if (hadMessages && hasOlder && !loading && !failed) {
        if (hasNewer) return room.around.leaveFocus()
        room.set({ loading: true })
        // The server may not have deleted them yet.
        stopWaiting = later(passedSince(refilledAt) < RETRY_MS ? RETRY_MS : 0, reload)
        refilledAt = Date.now()
      }
    })
    return () => {
      stop()
      stopWaiting()
    }
  }

  function enter(): () => void {
    const { focusId } = room.around
    if (focusId !== enteredAt) {
      enteredAt = focusId
      standsAround = null
      pages.forget()
      room.set({ olderFailed: false })
      if (!focusId && room.now().hasNewer) leaveStretch(room)
    }
    stopLoad = load()
    return () => {
      stopLoad?.()
      stopLoad = null
      pages.forget()
    }
  }

  function reload() {
    if (!stopLoad) return
    stopLoad()
    stopLoad = load()
  }

  return {
    enter,
    reload,
    loadOlder: pages.loadOlder,
    loadNewer: pages.loadNewer,
    // Not while a page around an old message is on its way: what goes meanwhile would count as deleted.
    letGoOldest: () => (room.around.focusId === standsAround ? letGoOldest(room) : []),
  }
}
