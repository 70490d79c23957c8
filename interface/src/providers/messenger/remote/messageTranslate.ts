/*
 * Asks the `translate-message` function for translations and reduces whatever comes back to a
 * small set of results. A single message that fails gets an error word of its own, while a refused
 * call throws for all of them.
 */
import type { MessageTranslateApi, TranslationResult } from '@/lib/messenger/areas/messageTranslate'
import { isDraft } from '@/lib/messenger/ids'
import { asText, isPlain } from '@/lib/messenger/untrusted'
import { functionSaid } from './core/functions'
import type { Remote } from './core/remote'

const AT_ONCE = 20

/**
 * Words of the known form pass; another, such as `quota`, becomes `mt_failed`.
 */
const wordOf = (error: string) => (/^(not_found|mt_[a-z_]+)$/.test(error) ? error : 'mt_failed')

function resultOf(item: unknown): TranslationResult {
  if (!isPlain(item)) return { error: 'mt_failed' }
  const { error, same, text } = item
  const source = asText(item.source)
  if (typeof error === 'string') return { error: wordOf(error) }
  if (same === true) return { same, source }
  return typeof text === 'string' && text.trim() ? { text, source } : { error: 'mt_failed' }
}

export function messageTranslate({ db }: Remote) {
  return {
    async translateMessages(kind, wanted, language) {
      // Duplicates and drafts go before the cut, so they don't use up places. Ids beyond the
      // twentieth are absent from the answer.
      const ids = [...new Set(wanted.filter(id => !isDraft(id)))].slice(0, AT_ONCE)
      if (!ids.length) return {}
      const body = { kind, ids, language }
      const { data, error } = await db.functions.invoke<unknown>('translate-message', { body })
      const items = !error && isPlain(data) && isPlain(data.items) && data.items
      // Goes by the ids asked for, so one the answer leaves out still gets a result, `mt_failed`.
      if (items) return Object.fromEntries(ids.map(id => [id, resultOf(items[id])]))

      const { code, status } = await functionSaid(error)
      // Without a status there was no reply to interpret, so the original error is kept.
      if (error && !status) throw error
      if (code === 'mt_unsupported' || code === 'mt_failed') throw new Error(code)
      throw new Error(status === 404 || status >= 500 ? 'mt_unavailable' : 'mt_failed')
    },
  } satisfies MessageTranslateApi
}
