import { storage } from '@/lib/storage/storage'

const KEY = 'velmo.push.hidePreview'

/** Whether notifications leave out what was written. */
export const hidePushPreview = () => storage.get(KEY) === '1'

export function keepHidePushPreview(hide: boolean) {
  if (hide) storage.set(KEY, '1')
  else storage.remove(KEY)
}
