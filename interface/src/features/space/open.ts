import { router } from '@/router/router'
import type { SpaceDocMeta } from './docs/store'

/** `chat`: where it was begun, and goes back to when it is sent. */
export const openDoc = ({ id, kind }: Pick<SpaceDocMeta, 'id' | 'kind'>, chat?: string) =>
  router.push({ pathname: kind === 'sheet' ? '/sheet/[id]' : '/note/[id]', params: { id, chat } })

export const openPublish = (id: string, page = 0) =>
  router.push({ pathname: '/space-publish', params: { id, sheet: page ? String(page) : undefined } })
