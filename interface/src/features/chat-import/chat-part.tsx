/*
 * Gives a chat an action that opens its import route, provided its API can do `importMessages`.
 */
import { canDo } from '@/lib/messenger/not-ready'
import { router } from '@/router/router'
import { chatPart } from '@/ui/chat/parts'

export const part = chatPart({
  chatRows: body => ({
    on: canDo(body.api(), 'importMessages')
      ? { importHistory: () => router.push({ pathname: '/import/[id]', params: { id: body.id } }) }
      : {},
  }),
})
