import { storage } from '@/lib/storage/storage'

/** What a channel is remembered for. */
export type Scope = 'doc' | 'folder' | 'space'

type Bindings = { doc?: Record<string, string>; folder?: Record<string, string>; space?: string }

type Place = { id: string; folderId?: string | null }

const keyOf = (owner: string) => `velmo.space.${owner}.channels`

function read(owner: string): Bindings {
  const found = storage.getJson<unknown>(keyOf(owner), null)
  return typeof found === 'object' && found !== null ? found : {}
}

/** The channel that a document goes to: its own one before that of its folder, and that before the one for all. */
export function boundChannel(owner: string, { id, folderId }: Place): { chat: string; scope: Scope } | null {
  const { doc, folder, space } = read(owner)
  const found: [Scope, string | undefined][] = [
    ['doc', doc?.[id]],
    ['folder', folderId ? folder?.[folderId] : undefined],
    ['space', space],
  ]
  for (const [scope, chat] of found) if (chat) return { chat, scope }
  return null
}

/** Null forgets it. */
export function bindChannel(owner: string, scope: Scope, { id, folderId }: Place, chat: string | null) {
  const bindings = read(owner)
  const value = chat ?? undefined
  const key = scope === 'folder' ? (folderId ?? '') : id
  const next = scope === 'space' ? value : { ...bindings[scope], [key]: value }
  storage.setJson(keyOf(owner), { ...bindings, [scope]: next })
}
