import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { readTranslations, translationKey, writeTranslations } from '@/lib/messenger/cache/translations'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { serverNow } from '@/lib/server-time'
import { createStore, type Readable } from '@/lib/store'
import { later } from '@/lib/timers'
import { hasWords } from '@/lib/translate/guess'

// The server translates new texts by itself, some seconds after they came. A translation belongs to the words for which
// it was asked: after an edit it counts no more.

/** After a message was first seen. */
const POLLS_MS = [3000, 8000, 20_000, 45_000, 90_000]
/** So many polls without any translation, and the server translates nothing here. */
const ENOUGH = 2
const FRESH_MS = 120_000
const CATCH_UP = 40

type Reader = {
  api: MessengerApi
  language: string
  /** There one's own posts are translated, too. */
  isChannel: boolean
}

type Waiting = { key: string; since: number; tries: number }

/** What the server has translated of one open chat. */
export function createStored() {
  const texts = createStore<Readonly<Record<string, string>>>({})
  const asked = new Set<string>()
  const waiting = new Map<string, Waiting>()
  let shown: ReadonlyMap<string, MessageView> = new Map()
  let reader: Reader | null = null
  let hasCome = false
  let stopTimer = () => {}

  const keyOf = (message: MessageView) => translationKey(reader?.language ?? '', message)

  const isFor = ({ id, body, mine, sticker, system }: MessageView) =>
    Boolean(body) && !sticker && !system && !isDraft(id) && (!mine || reader?.isChannel === true)

  /** The server may be about to translate it. */
  const mayCome = ({ body, editedAt, createdAt }: MessageView) =>
    serverNow() - Date.parse(editedAt ?? createdAt) < FRESH_MS && hasWords(body)

  function take(found: Record<string, string>, keys: ReadonlyMap<string, string>) {
    const now: Record<string, string> = {}
    const lasting: Record<string, string> = {}
    for (const [id, text] of Object.entries(found)) {
      const message = shown.get(id)
      const key = message && keyOf(message)
      if (!key || key !== keys.get(id)) continue
      now[key] = text
      if (!message.expiresAt) lasting[key] = text
      waiting.delete(id)
    }
    if (!Object.keys(now).length) return
    hasCome = true
    texts.set({ ...texts.get(), ...now })
    writeTranslations(lasting)
  }

  async function ask(messages: readonly MessageView[]) {
    if (!reader || !messages.length) return
    const { api, language } = reader
    const stillMine = accountScope(api)
    const keys = new Map(messages.map(message => [message.id, keyOf(message)]))
    try {
      const found = await api.messageTranslations([...keys.keys()], language)
      if (stillMine()) take(found, keys)
    } catch {
      for (const key of keys.values()) asked.delete(key)
    }
    plan()
  }

  function plan() {
    stopTimer()
    const next = Math.min(...[...waiting.values()].map(({ since, tries }) => since + POLLS_MS[tries]!))
    stopTimer =
      reader && Number.isFinite(next) ? later(Math.max(0, next - performance.now()), poll) : () => {}
  }

  async function poll() {
    const { api, language } = reader!
    const stillMine = accountScope(api)
    const due = [...waiting].filter(([, { since, tries }]) => since + POLLS_MS[tries]! <= performance.now())
    for (const [id, entry] of due) {
      entry.tries += 1
      if (entry.tries === POLLS_MS.length) waiting.delete(id)
    }
    const keys = new Map(due.map(([id, { key }]) => [id, key]))
    try {
      const { found, done } = await api.translationProgress([...keys.keys()], language)
      if (!stillMine()) return
      hasCome ||= done.length > 0
      take(found, keys)
      for (const [id, entry] of due) {
        const isOver = done.includes(id) || (!hasCome && entry.tries >= ENOUGH)
        if (isOver && waiting.get(id) === entry) waiting.delete(id)
      }
    } catch {
      // The next poll may go better.
    }
    plan()
  }

  /** What is loaded now. Those that are new, or have new words, are asked for together. */
  function see(messages: readonly MessageView[]) {
    shown = new Map(messages.map(message => [message.id, message]))
    if (!reader) return
    const news = messages.filter(message => isFor(message) && !asked.has(keyOf(message)))
    if (!news.length) return
    for (const message of news) {
      asked.add(keyOf(message))
      waiting.delete(message.id)
    }
    const known = readTranslations(news.map(keyOf))
    if (Object.keys(known).length) {
      hasCome = true
      texts.set({ ...texts.get(), ...known })
    }
    const missing = news.filter(message => !(keyOf(message) in known))
    for (const message of missing) {
      if (mayCome(message))
        waiting.set(message.id, { key: keyOf(message), since: performance.now(), tries: 0 })
    }
    void ask(missing)
  }

  return {
    /** By `translationKey`. */
    texts: texts as Readable<Readonly<Record<string, string>>>,
    see,
    /** Keeps them coming for this reader, until the answer is called. */
    follow(next: Reader): () => void {
      reader = next
      see([...shown.values()])
      const stillMine = accountScope(next.api)
      const stop = next.api.watchTranslations(
        next.language,
        (id, text) => {
          const message = shown.get(id)
          if (!message || !isFor(message) || !stillMine()) return
          // It may be of the words before the edit: the server has only those that hold.
          if (message.editedAt) void ask([message])
          else take({ [id]: text }, new Map([[id, keyOf(message)]]))
        },
        () => {
          const missing = [...shown.values()].filter(
            message => isFor(message) && !(keyOf(message) in texts.get()),
          )
          void ask(missing.slice(-CATCH_UP))
        },
      )
      return () => {
        stop()
        stopTimer()
        reader = null
      }
    },
  }
}
