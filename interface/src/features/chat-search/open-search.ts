import { createRef } from 'react'
import { type ChatBody, type ChatNow, useBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { createSearch } from './search'

export const isSearching = ({ layers }: ChatNow) => layers.has('search')

/** The search in this chat. */
export const searchOf = perChat(body => ({
  ...createSearch(
    (query, before) => body.api().searchInChat(body.id, query, { topic: body.topicId, before }),
    id => body.showMessage(id),
  ),
  /** Opens it, and has the focus again afterwards where nothing can be written. */
  button: createRef<HTMLElement>(),
}))

export function startSearch(body: ChatBody) {
  body.close('stickers')
  const stop = body.open('search', () => stop())
}

export const useSearch = () => searchOf(useBody())
