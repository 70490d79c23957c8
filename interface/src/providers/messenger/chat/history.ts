import { accountScope } from '@/lib/messenger/account-scope'
import { chatDiag, diagIds } from '@/lib/messenger/chat-diag'
import { addMessages, applyPage, isUnsent } from '@/lib/messenger/chat-merge'
import { markReadUpTo, olderToKeep } from '@/lib/messenger/message-list'
import { CHAT_CACHE } from '@/lib/messenger/open-chats'
import type { MessageView } from '@/lib/messenger/records/message'
import { takeDraft, UNSENT } from '@/lib/messenger/send-queue'
import { onNetworkBack } from '@/lib/net-wake'
import { every, later } from '@/lib/timers'
import type { CatchUp } from './catch-up'
import { holdConversation, refreshQuietly } from './conversation'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'

const FULL_PAGE = 60
const RETRY_MS = 2500
const OLDER_PAUSE_MS = 3000
const REFRESH_MS = 30_000

type Messages = readonly MessageView[]

/** What was shown when the page was asked for, when that was, and around which message it is to stand. */
type Request = { asked: Messages; askedAt: number; focusId: string | null }

/** Loads the chat's messages: the newest, those around an old one, and the pages before them. */
export function createHistory(room: Room, reads: ReadMarks, catchUp: CatchUp, listen: () => () => void) {
  const { chatId, topic, key } = room
  let retried = false
  let stopLoad: (() => void) | null = null
  let olderFailedAt = 0
  let enteredAt = room.around.focusId

  /** With what was written here before and neither sent nor given up: the list may have been begun anew since. */
  function withUnsent(shown: Messages): Messages {
    const known = new Set(shown.map(({ id }) => id))
    const left = [...UNSENT.values()].flatMap(({ chatKey, message }) =>
      chatKey === key && !known.has(message.id) ? message : [],
    )
    return left.length ? [...shown, ...left] : shown
  }

  function apply(page: Messages, { asked, askedAt, focusId }: Request, peerReadAt?: string | null) {
    const read = peerReadAt ? markReadUpTo(page, peerReadAt) : page
    const anew = !olderToKeep(room.now().messages, page).length
    room.focused = focusId !== null
    room.change(shown =>
      applyPage(withUnsent(shown), read, { asked, findDraft: takeDraft, focused: room.focused }),
    )
    room.set({ loading: false, failed: false })
    retried = false
    chatDiag('history:apply', chatId, { n: page.length, last: diagIds(page) })
    if (room.focused) return
    catchUp.seePage(page, anew, askedAt)
    if (anew) room.set({ hasOlder: page.length >= FULL_PAGE })
  }

  /** One load, with the live changes that follow it. The answer ends both. */
  function load(): () => void {
    const { api, focusId } = room.around
    const stillMine = accountScope(api)
    reads.enter()
    if (api.placeholder || !stillMine()) return () => {}

    let current = true
    const wanted = () => current && stillMine()
    const askedAt = Date.now()
    const { messages: asked, conversation: held } = room.now()
    const isFirst = !held && topic === undefined && !focusId
    const marksLater = !reads.isOn()
    if (!CHAT_CACHE.has(key) && !room.seeded) room.set({ loading: true })

    const readAt = api.myReadAt(chatId).catch(() => null)
    // Undefined: it could not be asked. Null: there is no such chat.
    const answer = api.getConversation(chatId, { strict: true }).catch(() => undefined)
    const page = api.listMessages(chatId, { around: focusId, topic })
    chatDiag('history:ask', chatId, { focus: focusId !== null })
    reads.enter(readAt)

    async function take() {
      const loaded = await Promise.all([page, readAt, isFirst && answer]).catch(() => null)
      if (!wanted()) return
      if (!loaded) return fail()
      const [messages, myReadAt] = loaded
      const known = isFirst ? await answer : room.now().conversation
      apply(messages, { asked, askedAt, focusId }, known?.peerReadAt)
      room.set({ entryReadAt: myReadAt ?? known?.myReadAt ?? null })

      const conversation = await answer
      if (!wanted()) return
      if (conversation) {
        holdConversation(room, conversation, myReadAt)
        room.set({ entryReadAt: myReadAt ?? conversation.myReadAt ?? null })
        room.change(shown => markReadUpTo(shown, conversation.peerReadAt ?? ''))
      }
      if (conversation || messages.length) room.set({ missingFor: null })
      else if (conversation === null) room.set({ missingFor: api })
      if (marksLater) reads.due()
    }

    let stopRetry = () => {}
    function fail() {
      // A chat whose messages are unknown must not look empty meanwhile.
      room.set({ loading: !retried && !room.now().messages.length, failed: retried })
      // Without a message nothing would ask for what was missed.
      stopRetry = retried ? onNetworkBack(reload) : later(RETRY_MS, reload)
      retried = true
    }

    async function refresh() {
      const wasOn = reads.isOn()
      await refreshQuietly(room)
      if (wanted() && !wasOn) reads.due()
    }

    void take()
    const stops = [listen(), every(REFRESH_MS, refresh)]
    reads.due(true)
    return () => {
      current = false
      stopRetry()
      for (const stop of stops) stop()
    }
  }

  function enter(): () => void {
    const { focusId } = room.around
    if (focusId !== enteredAt) room.set({ hasOlder: true, olderFailed: false })
    if (focusId !== enteredAt) olderFailedAt = 0
    enteredAt = focusId
    stopLoad = load()
    return () => {
      stopLoad?.()
      stopLoad = null
    }
  }

  function reload() {
    if (!stopLoad) return
    stopLoad()
    stopLoad = load()
  }

  async function loadOlder(force = false) {
    const { loadingOlder, hasOlder, messages: asked } = room.now()
    if (loadingOlder || !hasOlder || (!force && Date.now() - olderFailedAt < OLDER_PAUSE_MS)) return
    const oldest = asked.find(message => !isUnsent(message))
    // Not even the newest have come.
    if (!oldest) return force ? reload() : undefined
    const { api } = room.around
    const stillMine = accountScope(api)
    room.set({ loadingOlder: true })
    try {
      const page = await api.listMessages(chatId, { before: oldest.createdAt, topic })
      if (!stillMine()) return
      olderFailedAt = 0
      room.set({ olderFailed: false })
      const { messages } = room.now()
      // Another stretch of the history is shown by now.
      if (!asked.some(({ id }) => id === messages[0]?.id)) return
      room.change(shown => addMessages(shown, page, { asked }))
      if (room.now().messages.length === messages.length) room.set({ hasOlder: false })
    } catch (error) {
      if (!stillMine()) return
      console.warn('[chat] older page failed', chatId, oldest.createdAt, error)
      olderFailedAt = Date.now()
      room.set({ olderFailed: true })
    } finally {
      room.set({ loadingOlder: false })
    }
  }

  return { enter, reload, loadOlder }
}
