import { afterEach, beforeEach, vi } from 'vitest'
import { en } from '@/i18n/en'
import { createFormatter } from '@/i18n/format'
import type { MessengerApi } from '@/lib/messenger/api'
import { createScriptedServer, type ScriptedServer } from '@/lib/messenger/scripted/server'

/** What a device keeps while the app is closed. */
export type Disk = Map<string, string>

function storageOn(disk: () => Disk): typeof import('@/lib/storage/storage') {
  const get = (key: string) => disk().get(key) ?? null
  const set = (key: string, text: string) => Boolean(disk().set(key, text))
  return {
    storage: {
      get,
      mustGet: get,
      set,
      hold: set,
      letGo() {},
      remove: key => void disk().delete(key),
      getJson: (key, fallback) => JSON.parse(get(key) ?? 'null') ?? fallback,
      setJson: (key, value) => set(key, JSON.stringify(value)),
    },
    pageKeys: () => [...disk().keys()],
    onMakeRoom() {},
    onStoredElsewhere: () => () => {},
    onAnyStoredElsewhere: () => () => {},
    tellStored: () => false,
    makeRoom: () => false,
    storedChars: key => get(key)?.length ?? 0,
    hasRoom: () => true,
    tuneStorage() {},
    durably: run => run(),
    storageKeys: () => null,
    storageChars: () => null,
  }
}

/**
 * A page of one person's own, with nothing in memory that another page has. Call it again for the next one. Pages
 * without a disk share the one of the test's window.
 */
export async function startPage(server: ScriptedServer, person: string, disk?: Disk) {
  vi.resetModules()
  let ended = false
  if (disk) vi.doMock('@/lib/storage/storage', () => storageOn(() => (ended ? new Map() : disk)))
  const { nameAccount, passArea } = await import('@/lib/messenger/account-scope')
  const { appActive } = await import('@/lib/app-active')
  const { setReadsProbe } = await import('@/lib/reads-gate')
  const { entryId } = await import('@/lib/messenger/send-queue')
  const { openChat } = await import('./open-chat')
  const { followTexts } = await import('./texts')
  const { storage } = await import('@/lib/storage/storage')
  let stopTexts = () => {}
  const connect = (name: string) => {
    const operations = Object.entries(server.connect(name)).map(([operation, run]) => [
      operation,
      typeof run === 'function' ? (...args: never[]) => (ended ? new Promise(() => {}) : run(...args)) : run,
    ])
    const api: MessengerApi = Object.fromEntries(operations)
    nameAccount(api, name)
    stopTexts()
    stopTexts = followTexts(api)
    return api
  }
  let api = connect(person)

  function open(
    chatId: string,
    { focusId = null, topic }: { focusId?: string | null; topic?: string | null } = {},
  ) {
    const markReadLocally = vi.fn()
    const around = {
      api,
      me: person,
      focusId,
      leaveFocus: () => jump(null),
      text: en,
      format: createFormatter(en, 'en', 'en'),
      markReadLocally,
      tellSeen: () => {},
    }
    const chat = openChat(chatId, topic, around)
    const hide = chat.show()
    const stops = [chat.watch(), hide]
    let leave = chat.enter()
    /** To the messages around that one; null: to the newest. */
    function jump(focusId: string | null) {
      if (chat.room.around.focusId === focusId) return
      chat.room.around = { ...chat.room.around, focusId }
      leave()
      leave = chat.enter()
    }
    const close = () => {
      for (const stop of stops) stop()
      leave()
    }
    return { ...chat.operations, ...chat, now: chat.room.now, markReadLocally, hide, jump, close }
  }

  return {
    open,
    entryId,
    appActive,
    setReadsProbe,
    passArea,
    /** Another account takes this page over. */
    switchTo(name: string) {
      passArea(name)
      api = connect(name)
    },
    get api() {
      return api
    },
    /** The app is gone from one moment to the next: nothing more is asked for or stored. */
    end() {
      ended = true
      Object.assign(storage, { set: () => false, setJson: () => false, remove() {} })
    },
  }
}

export type Page = Awaited<ReturnType<typeof startPage>>
export type OpenedChat = ReturnType<Page['open']>

export const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** Ann's page, and Bob who writes to her in the chat "c". `now` is made anew for each test. */
export function twoPeople() {
  const now = {} as { server: ScriptedServer; page: Page }

  beforeEach(async () => {
    window.localStorage.clear()
    vi.useFakeTimers()
    vi.clearAllMocks()
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    now.server = createScriptedServer()
    now.server.addPerson('ann', 'Ann')
    now.server.addPerson('bob', 'Bob')
    now.server.addChat({ id: 'c', members: ['ann', 'bob'] })
    now.page = await startPage(now.server, 'ann')
  })
  afterEach(() => {
    // What it still writes would stand in the next test's chat.
    now.page.end()
    vi.useRealTimers()
  })

  return {
    now,
    requests: (operation: string) =>
      now.server.link.requests.filter(request => request.operation === operation),
    fail(operation: string, lost: 'there' | 'back' = 'there') {
      now.server.link.fateOf = request => (request.operation === operation ? { lost } : {})
    },
    heal() {
      now.server.link.fateOf = () => ({})
    },
    async write(count: number) {
      for (let i = 0; i < count; i++) now.server.write('c', 'bob', `b${i}`)
      await pass(10)
    },
  }
}

/** "Hello sent" for one's own messages, "Hello" for others. */
export const texts = ({ now }: Pick<OpenedChat, 'now'>) =>
  now().messages.map(({ body, status }) => (status ? `${body} ${status}` : body))
