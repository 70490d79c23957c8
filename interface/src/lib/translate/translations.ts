/*
 * Keeps message and comment translations in memory, one entry per kind, language, item and edit
 * time, and remembers the chats that are translated automatically. A request first marks its items
 * as loading, then replaces those marks with answers or errors. The entries sit in a plain map
 * that can't announce changes, so whatever writes to it must also raise the version counter that
 * views watch. Leaving the account empties the map and makes translation available again.
 */
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { TranslationResult } from '@/lib/messenger/areas/messageTranslate'
import { isDraft } from '@/lib/messenger/ids'
import { createSetting } from '@/lib/storage/setting'
import { createStore, type Readable, useStore } from '@/lib/store'

type Kind = 'message' | 'comment'
type Item = { id: string; editedAt?: string | null }

export type Translation =
  | { phase: 'loading' }
  | { phase: 'done'; text: string; source: string; shown: boolean }
  /** It is written in that language already. */
  | { phase: 'same' }
  | { phase: 'error'; code: string }

const translations = new Map<string, Translation>()
const version = createStore(0)
const tell = () => version.set(version.get() + 1)
let available = true

/** An edit makes a new key, and so asks for a new translation. */
export const mtKey = (kind: Kind, language: string, { id, editedAt }: Item) =>
  `${kind}:${language}:${id}:${editedAt ?? ''}`

/** For whoever looks at many at a time. */
export const mtVersion: Readable<number> = version
export const useMtEntry = (key: string | null) => useStore(version, () => (key ? mtEntry(key) : undefined))
export const mtEntry = (key: string): Translation | undefined => translations.get(key)

/** False once the server has said that it can't translate. */
export const mtAvailable = () => available

/**
 * Flips between translation and original without asking the server; an entry that is loading,
 * failed or in the same language has nothing to flip and stays as it is.
 */
export function toggleShown(key: string) {
  const entry = translations.get(key)
  if (entry?.phase !== 'done') return
  translations.set(key, { ...entry, shown: !entry.shown })
  tell()
}

/**
 * An item that the server left out of its answer becomes an error, so it doesn't stay loading and
 * can be asked for again.
 */
function entryOf(answer: TranslationResult | undefined): Translation {
  if (!answer) return { phase: 'error', code: 'mt_failed' }
  if ('error' in answer) return { phase: 'error', code: answer.error }
  if ('same' in answer) return { phase: 'same' }
  return { phase: 'done', text: answer.text.trim(), source: answer.source, shown: true }
}

/**
 * Lets through only messages shaped like a code, such as "mt_unsupported"; "Failed to fetch"
 * becomes "mt_failed", so raw error text never lands in an entry.
 */
const codeOf = (error: unknown) => {
  const message = error instanceof Error ? error.message : ''
  return /^mt_[a-z_]+$/.test(message) ? message : 'mt_failed'
}

/** Asks for the translations that aren't there yet. Answers by item id; fails when the server can't be asked. */
export async function translateItems(
  api: MessengerApi,
  kind: Kind,
  language: string,
  items: readonly Item[],
): Promise<Record<string, Translation>> {
  // Failed entries are asked for again, but those loading or finished are not. A second call
  // during the first therefore returns an empty record at once, without waiting for the answer.
  const wanted = items.filter(item => {
    const known = mtEntry(mtKey(kind, language, item))
    return !isDraft(item.id) && (!known || known.phase === 'error')
  })
  if (!wanted.length) return {}

  // A new object for each call, compared by identity: if the map is cleared and the same item
  // requested anew, the older call's late answer finds a different mark and is not stored.
  const loading: Translation = { phase: 'loading' }
  const put = (entryFor: (id: string) => Translation, final = ['mt_unavailable']) => {
    const entries = wanted.map(item => [item.id, entryFor(item.id)] as const)
    for (const [i, [, entry]] of entries.entries()) {
      const key = mtKey(kind, language, wanted[i]!)
      // Forgotten meanwhile, with the account it was asked for.
      if (entry !== loading && mtEntry(key) !== loading) continue
      translations.set(key, entry)
      if (entry.phase === 'error' && final.includes(entry.code)) available = false
    }
    tell()
    return Object.fromEntries(entries)
  }
  // Must run before the first await, or two calls started together would both send the same ids.
  put(() => loading)
  try {
    const ids = wanted.map(({ id }) => id)
    const answers = await api.translateMessages(kind, ids, language)
    return put(id => entryOf(answers[id]))
  } catch (error) {
    const code = codeOf(error)
    // An unsupported request turns translation off only when it fails as a whole; as the error of
    // a single item it leaves the others available.
    put(() => ({ phase: 'error', code }), ['mt_unavailable', 'mt_unsupported'])
    throw error
  }
}

export function forgetMessageTranslations() {
  translations.clear()
  available = true
  tell()
}
onAccountLeft(forgetMessageTranslations)

const AUTO_LIMIT = 200

/** Chats that are translated without asking, the one chosen last at the end. */
const autoChats = createSetting<readonly string[]>(
  'velmo.translate.chats',
  text => {
    try {
      const ids: unknown = JSON.parse(text ?? '')
      return Array.isArray(ids) ? ids.filter(id => typeof id === 'string') : []
    } catch {
      return []
    }
  },
  JSON.stringify,
  { shared: true },
)
// A change of the chosen chats raises the same counter, so views watching it also notice this.
autoChats.subscribe(tell)

export const isAutoTranslate = (chatId: string) => autoChats.get().includes(chatId)

/**
 * Choosing a chat again moves it to the end, which makes it the last to be dropped when the list
 * exceeds the limit.
 */
export function setAutoTranslate(chatId: string, on: boolean) {
  const others = autoChats.get().filter(id => id !== chatId)
  autoChats.set(on ? [...others, chatId].slice(-AUTO_LIMIT) : others)
}
