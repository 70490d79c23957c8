import { useState } from 'react'
import { haptics } from '@/lib/haptics'
import { useAttempt } from '@/ui/kit/useAttempt'

/** Does something with one of the items, while others may be on their way, and reads them anew in any case. */
export function useActing(title: string, reload: () => Promise<unknown>) {
  const { attempt } = useAttempt()
  const [busy, setBusy] = useState<readonly string[]>([])

  async function act(id: string, work: () => Promise<unknown>) {
    if (busy.includes(id)) return
    setBusy(all => [...all, id])
    if (await attempt(work, { title })) haptics.success()
    await reload()
    setBusy(all => all.filter(each => each !== id))
  }
  return { act, isBusy: (id: string) => busy.includes(id) }
}
