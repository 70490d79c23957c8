import { useCallback, useEffect, useMemo } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import type { MessagePatch } from '@/lib/messenger/areas/messages'
import { patchedFields } from '@/lib/messenger/chat-merge'
import type { MessageView } from '@/lib/messenger/records/message'
import { onNetworkBack } from '@/lib/net-wake'
import { createStore, useStore } from '@/lib/store'
import { useMessenger } from '@/providers/messenger/context'
import { pickMedia, type SharedMediaItem } from './items'

/** A shorter page is the chat's first one. */
const WHOLE_PAGE = 60
const PAGES = 4
/** What lies further back is read by scrolling there. */
const PAGES_ANEW = 10

type SharedMedia = {
  /** Newest first. */
  found: readonly SharedMediaItem[]
  busy: boolean
  /** The chat has been read to its beginning. */
  done: boolean
  /** Why the last pass ended early. */
  error: unknown
}

const onlyNew = (items: readonly SharedMediaItem[], known: readonly SharedMediaItem[]) => {
  const keys = new Set(known.map(({ key }) => key))
  return items.filter(({ key }) => !keys.has(key))
}

function changed(found: readonly SharedMediaItem[], patch: MessagePatch) {
  const at = found.findIndex(({ message }) => message.id === patch.id)
  if (at < 0) return found
  const { message } = found[at]!
  const others = found.filter(item => item.message.id !== patch.id)
  if (patch.deleted) return others
  return others.toSpliced(at, 0, ...pickMedia([{ ...message, ...patchedFields(patch) }]))
}

type Reader = ReturnType<typeof createReader>
const readers = new WeakMap<MessengerApi, Map<string, Reader>>()

function readersOf(api: MessengerApi) {
  const mine = readers.get(api) ?? new Map<string, Reader>()
  readers.set(api, mine)
  return mine
}

/** Reads a chat backwards for whatever views of its media are open: what one has read the others have too. */
function createReader(api: MessengerApi, chatId: string) {
  const state = createStore<SharedMedia>({ found: [], busy: true, done: false, error: null })
  const set = (news: Partial<SharedMedia>) => state.set({ ...state.get(), ...news })
  let views = 0
  let reading = false
  let dug = Promise.resolve()
  let cursor: string | undefined
  /** When the newest message was written that the first page had. */
  let newest = ''
  /** Another one after an import: pages that were on their way would leave a gap. */
  let stretch = 0
  let stop = () => {}

  async function readPage() {
    const asked = stretch
    const page = await api.listMessages(chatId, cursor ? { before: cursor } : undefined)
    if (!views || asked !== stretch) return
    if (!cursor) newest = page.at(-1)?.createdAt ?? ''
    cursor = page[0]?.createdAt ?? cursor
    const { found } = state.get()
    set({
      found: [...found, ...onlyNew(pickMedia(page.toReversed()), found)],
      done: page.length < WHOLE_PAGE,
    })
  }

  function dig(pages: number) {
    if (!reading && !state.get().done) dug = readPages(pages)
  }

  async function readPages(pages: number) {
    reading = true
    set({ busy: true, error: null })
    try {
      for (let page = 0; page < pages && views && !state.get().done; page++) await readPage()
    } catch (error) {
      set({ error })
    }
    reading = false
    set({ busy: false })
  }

  /** Live changes were lost: reads anew whatever is younger than this view. */
  async function catchUp() {
    await dug
    // The next try reads what was lost as well.
    if (!cursor && !state.get().done) return
    const known = new Set(state.get().found)
    let messages: MessageView[] = []
    let page: MessageView[]
    do {
      const [oldest] = messages
      page = await api.listMessages(chatId, oldest && { before: oldest.createdAt })
      messages = [...page, ...messages]
    } while (page.length >= WHOLE_PAGE && page[0]!.createdAt > newest)
    const fresh = pickMedia(messages.toReversed())
    const { found } = state.get()
    const since = found.filter(item => !known.has(item))
    // Before a chat's first message there is nothing any more.
    const from = page.length < WHOLE_PAGE ? '' : messages[0]!.createdAt
    const older = found.filter(({ message }) => message.createdAt < from)
    const newer = since.filter(({ message }) => message.createdAt >= from)
    if (cursor && from && from < cursor) cursor = from
    set({ found: [...onlyNew(newer, fresh), ...fresh, ...older] })
  }

  /** An import lies between and before all that was read. */
  async function readAnew() {
    const until = cursor ?? ''
    const since = new Set(state.get().found)
    let messages: MessageView[] = []
    let isFirst = false
    for (let n = 0; n < PAGES_ANEW && !isFirst && !(messages[0] && messages[0].createdAt <= until); n++) {
      const page = await api.listMessages(chatId, messages[0] && { before: messages[0].createdAt })
      messages = [...page, ...messages]
      isFirst = page.length < WHOLE_PAGE
    }
    stretch += 1
    cursor = messages[0]?.createdAt
    const fresh = pickMedia(messages.toReversed())
    const arrived = state.get().found.filter(item => !since.has(item) && item.message.createdAt > newest)
    set({ found: [...onlyNew(arrived, fresh), ...fresh], done: isFirst })
  }

  function listen(pages: number) {
    const stops = [
      api.watchMessages(
        chatId,
        (message: MessageView) => {
          const { found } = state.get()
          set({ found: [...onlyNew(pickMedia([message]), found), ...found] })
        },
        patch => set({ found: changed(state.get().found, patch) }),
        undefined,
        undefined,
        // Without an answer the connection is lost again, and its return asks anew.
        why => {
          if (why === 'imported') void readAnew().catch(() => {})
          else void catchUp().catch(() => {})
        },
      ),
      onNetworkBack(() => {
        if (state.get().error !== null) dig(pages)
      }),
    ]
    return () => {
      for (const each of stops) each()
    }
  }

  const reader = {
    state,
    dig,
    /** For as long as a view shows it. */
    hold(pages: number) {
      views += 1
      if (views === 1) {
        readersOf(api).set(chatId, reader)
        stop = listen(pages)
      }
      if (!cursor) dig(pages)
      return () => {
        views -= 1
        if (views) return
        readersOf(api).delete(chatId)
        stop()
      }
    },
  }
  return reader
}

function readerOf(api: MessengerApi, chatId: string) {
  const mine = readersOf(api)
  const reader = mine.get(chatId) ?? createReader(api, chatId)
  mine.set(chatId, reader)
  return reader
}

/** What was shared in a chat, as far as it has been read; `dig` reads up to so many pages more. */
export function useSharedMedia(chatId: string, pages = PAGES) {
  const api = useMessenger()
  const reader = useMemo(() => readerOf(api, chatId), [api, chatId])
  useEffect(() => reader.hold(pages), [reader, pages])
  const dig = useCallback(() => reader.dig(pages), [reader, pages])
  return { ...useStore(reader.state), dig }
}
