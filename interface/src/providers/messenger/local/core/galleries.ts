import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { AvatarItem } from '@/lib/messenger/areas/account'
import { ME } from './records'
import { demoAvatarSeed } from './seed'

let made = 0

// These outlive the API object, which a new name replaces.
let galleries = new Map<string, AvatarItem[]>()
onAccountLeft(() => {
  galleries = new Map()
})

export const newAvatar = (fields: Omit<AvatarItem, 'id' | 'main'>): AvatarItem => ({
  id: `a-${++made}`,
  main: false,
  ...fields,
})

/** Everybody's pictures by the id of the person or the conversation, the main one first. */
export type Galleries = { of(id: string): AvatarItem[]; mainOf(id: string): string | undefined }

export function createGalleries(ownUrl?: string): Galleries {
  const firstOf = (id: string) => (id === ME ? (ownUrl ? [{ url: ownUrl }] : []) : demoAvatarSeed(id))

  function of(id: string) {
    const known = galleries.get(id)
    if (known) return known
    const createdAt = new Date().toISOString()
    const items = firstOf(id).map(({ url, videoUrl = null, durationMs = null }, at) => ({
      ...newAvatar({ url, videoUrl, durationMs, createdAt }),
      main: at === 0,
    }))
    galleries.set(id, items)
    return items
  }

  return { of, mainOf: id => of(id)[0]?.url }
}
