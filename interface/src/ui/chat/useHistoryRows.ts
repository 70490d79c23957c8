import { useEffect, useMemo, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { buildRows, type HistoryRow } from '@/lib/messenger/history-rows'
import type { MessageView } from '@/lib/messenger/records/message'
import { createParentStore, missingParents, type ParentStore } from '@/lib/messenger/reply-parents'
import { sameFields } from '@/lib/messenger/same-fields'
import { useToday } from '@/lib/today'
import type { ChatSession } from '@/providers/messenger/chat/session'
import { useMessenger } from '@/providers/messenger/context'
import { sameMessage } from '@/ui/message/bubble-props'

type Messages = readonly MessageView[]

/** The messages that replies point to and that aren't loaded. `version` grows whenever some have come. */
function useReplyParents(conversationId: string, { messages, onChanged }: ChatSession) {
  const api = useMessenger()
  const store = useRef<ParentStore>(undefined)
  const [version, setVersion] = useState(0)
  const [parentOf] = useState(() => (id: string) => store.current?.get(id))
  useEffect(() => {
    const fetch = (ids: string[]) => api.messagesByIds(conversationId, ids)
    store.current = createParentStore(fetch, () => setVersion(version => version + 1))
    return store.current.dispose
  }, [api, conversationId])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another messenger has another store
  useEffect(() => store.current!.want(missingParents(messages)), [api, conversationId, messages])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another messenger has another store
  useEffect(() => onChanged(store.current!.hear), [api, conversationId, onChanged])
  const [keepParents] = useState(() => (loaded: Messages) => store.current?.keep(loaded))
  return { parentOf, keepParents, version }
}

type Boundary = { at: string | null; upTo: number }

/** Where my reading had got to when I came in. It stays there, whatever arrives or is read. */
function useReadBoundary(readAt: string | null | undefined, messages: Messages): Boundary | null {
  const [boundary, fix] = useState<Boundary | null>(null)
  if (boundary || readAt === undefined) return boundary
  const theirs = messages.filter(({ mine }) => !mine).map(({ createdAt }) => Date.parse(createdAt))
  const fixed = { at: readAt, upTo: theirs.reduce((latest, time) => Math.max(latest, time), 0) }
  fix(fixed)
  return fixed
}

/** The rows, each the same object as before while it would be drawn the same. */
function keepRows(before: readonly HistoryRow[], next: readonly HistoryRow[]): readonly HistoryRow[] {
  const known = new Map(before.map(row => [row.id, row]))
  return next.map(row => {
    const old = known.get(row.id)
    if (!old) return row
    if (row.kind === 'message' && old.kind === 'message' && row.parent && old.parent)
      if (sameMessage(row.parent, old.parent)) row.parent = old.parent
    return sameFields<HistoryRow>(old, row) ? old : row
  })
}

/** What the list shows, newest first. `keepParents`: replies go on showing those that are let go. */
export function useHistoryRows(conversationId: string, session: ChatSession, isGroup: boolean) {
  const { messages, entryReadAt } = session
  const { dayLabel } = useFormat()
  const today = useToday()
  const boundary = useReadBoundary(entryReadAt, messages)
  const { parentOf, keepParents, version } = useReplyParents(conversationId, session)
  const shown = useRef<readonly HistoryRow[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each version has other parents, each day other labels
  const rows = useMemo(() => {
    const rows = buildRows(messages, isGroup, dayLabel, boundary?.at, boundary?.upTo, parentOf)
    shown.current = keepRows(shown.current, rows)
    return shown.current
  }, [messages, isGroup, dayLabel, today, boundary, parentOf, version])
  return { rows, keepParents }
}
