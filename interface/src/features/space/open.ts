import { router } from '@/router/router'
import type { Href } from '@/router/routes'
import type { SpaceDocMeta } from './docs/store'

type Opened = Pick<SpaceDocMeta, 'id' | 'kind'>

/** `chat`: where it was begun, and goes back to when it is sent. */
export const screenOf = ({ id, kind }: Opened, chat?: string): Href => ({
  pathname: kind === 'sheet' ? '/sheet/[id]' : '/note/[id]',
  params: { id, chat },
})

export const openDoc = (doc: Opened, chat?: string) => router.push(screenOf(doc, chat))

export const openPublish = (id: string, page = 0) =>
  router.push({ pathname: '/space-publish', params: { id, sheet: page ? String(page) : undefined } })
