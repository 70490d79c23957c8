import { createRef, useRef, useSyncExternalStore } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { haptics } from '@/lib/haptics'
import type { MessengerApi } from '@/lib/messenger/api'
import { createFresh } from '@/lib/messenger/fresh'
import type { HistoryRow, MessageRow } from '@/lib/messenger/history-rows'
import type { MessageView } from '@/lib/messenger/records/message'
import type { Profile } from '@/lib/messenger/records/person'
import { sameFields } from '@/lib/messenger/same-fields'
import { entryId } from '@/lib/messenger/send-queue'
import { createStore, type Readable, type Store } from '@/lib/store'
import { later } from '@/lib/timers'
import { goBack } from '@/router/back'
import { router } from '@/router/router'
import { type ChatActions, createActions } from './chat-actions'
import type { ChatBody, ChatNow, Held, Layer } from './chat-body'
import type { ChatPlace, PaneWays } from './chat-props'
import { chatParts } from './parts'

const FLASH_MS = 2200

/** What the chat's data and properties say; the rest of `ChatNow` belongs to the body. */
export type Given = Omit<ChatNow, keyof Held | 'layers' | 'space'>

/** What a body is born with. */
type Born = Pick<ChatBody, 'id' | 'chatKey' | 'embedded' | 'topic' | 'topicId'>

/** Where the chat stands: set anew at each drawing. */
export type Outside = {
  /** The pane goes to another place in the chat. */
  onPlace?: (place: ChatPlace) => void
  focusLocally: (id: string | null) => void
  /** The message that one came for. */
  cameFor?: string
  pane: PaneWays
  text: UiDictionary
  api: MessengerApi
  me: Profile | null
}

export type OwnBody = ChatBody & {
  /** A row has the finger: nothing else may follow it. */
  readonly swiping: Readable<boolean>
  readonly inView: Store<readonly HistoryRow[]>
  readonly fresh: ReturnType<typeof createFresh>
  /** What others have just written here. */
  readonly arrived: Store<readonly MessageView[]>
  /** Where reading goes on is found, or no longer looked for: nobody is taken away from what they do here. */
  readonly placed: { current: boolean }
  /** Away from where one has jumped to. */
  toLatest(): void
  /** After each drawing of the chat's frame. */
  tell(given: Given, outside: Outside): void
  measure(space: Partial<ChatNow['space']>): void
  stop(): void
}

/** A row's name in the list. */
export function keyOfRow(row: HistoryRow): string {
  // It outlives the change from a draft to the message that was sent.
  if (row.kind === 'message') return entryId(row.id)
  // With older messages of its day a separator goes up to them: the one that stood here is gone.
  return row.kind === 'day' ? `${row.id} ${row.at}` : row.id
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

const same = (a: unknown, b: unknown) => Object.is(a, b) || (isRecord(a) && isRecord(b) && sameFields(a, b))

function usePicked<T, P>(store: Readable<T>, pick: (now: T) => P): P {
  const last = useRef<P>(undefined)
  const read = () => {
    const next = pick(store.get())
    if (!same(last.current, next)) last.current = next
    return last.current as P
  }
  return useSyncExternalStore(store.subscribe, read, read)
}

export function createBody(born: Born, given: Given, outside: Outside): OwnBody {
  const state = createStore<ChatNow>({
    ...given,
    reply: null,
    quote: null,
    editing: null,
    pinned: [],
    selection: null,
    picked: null,
    flash: null,
    layers: new Set(),
    space: { top: 0, bottom: 0, ceiling: 0 },
  })
  const closers = new Map<Layer, () => void>()
  const swiping = createStore(false)
  const fresh = createFresh()
  const arrived = createStore<readonly MessageView[]>([])
  fresh.see(given.session.messages)
  let around = outside
  let left = false
  let stopFlash = () => {}

  const change = (part: Partial<ChatNow>) => {
    const now = state.get()
    const next = { ...now, ...part }
    if (!sameFields(now, next)) state.set(next)
  }
  const tellLayers = () => change({ layers: new Set(closers.keys()) })
  const rowOf = (id: string) =>
    state.get().rows.find((row): row is MessageRow => row.kind === 'message' && row.id === id)

  const actions: ChatActions = {}
  const body: OwnBody = {
    ...born,
    parts: chatParts(),
    now: state.get,
    text: () => around.text,
    api: () => around.api,
    me: () => around.me,
    pane: () => around.pane,
    use: pick => usePicked(state, pick),
    set: change,
    open(layer, close) {
      closers.set(layer, close)
      tellLayers()
      return () => {
        if (closers.get(layer) !== close) return
        closers.delete(layer)
        tellLayers()
      }
    },
    close(layer) {
      const close = closers.get(layer)
      close?.()
      return close !== undefined
    },
    move(to, how = 'push') {
      if (around.onPlace) around.onPlace(to)
      else router[how]({ pathname: '/chat/[id]', params: { id: born.id, ...to } })
    },
    leaveTopic() {
      if (left) return
      left = true
      if (around.onPlace) around.onPlace({})
      else goBack({ pathname: '/chat/[id]', params: { id: born.id } })
    },
    focusLocally: id => around.focusLocally(id),
    reveal(id) {
      const row = rowOf(id)
      if (!row) return false
      haptics.tap()
      body.list.current?.toRow(keyOfRow(row), 0.5)
      return true
    },
    showMessage(id) {
      if (!body.reveal(id)) return body.focusLocally(id)
      stopFlash()
      change({ flash: id })
      stopFlash = later(FLASH_MS, () => change({ flash: null }))
    },
    scrollToNewest() {
      body.placed.current = true
      body.list.current?.toNewest(true)
    },
    toLatest() {
      const { focus, selection } = state.get()
      // Another view would begin without what is selected here.
      if (around.cameFor && focus && !selection) return body.move({ topic: born.topic }, 'replace')
      body.focusLocally(null)
      body.list.current?.toNewest(false)
    },
    takeReply() {
      const { reply, quote } = state.get()
      change({ reply: null, quote: null })
      return { replyTo: reply?.id ?? null, quote: quote && quote.id === reply?.id ? quote.text : null }
    },
    composer: createRef(),
    list: createRef(),
    inView: createStore<readonly HistoryRow[]>([]),
    actions,

    swiping,
    fresh,
    arrived,
    placed: { current: false },
    tell(given, outside) {
      around = outside
      const { messages, hasNewer, loading } = state.get().session
      const came =
        given.session.messages === messages
          ? []
          : fresh.see(given.session.messages, { readsOn: hasNewer, wasEmpty: !loading && !messages.length })
      change(given)
      if (came.length) arrived.set(came)
    },
    measure(part) {
      const { space } = state.get()
      const next = { ...space, ...part }
      if (!sameFields(space, next)) change({ space: next })
    },
    stop: () => stopFlash(),
  }
  Object.assign(actions, createActions(body, swiping), ...body.parts.map(part => part.actions?.(body)))
  return body
}
