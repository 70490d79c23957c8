import { useEffect, useState } from 'react'
import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { lazyView } from '@/ui/kit/lazy-view'

const Card = lazyView<{ onClose: () => void }>(async () => (await import('./InviterCard')).InviterCard)

const closed = createSetting(
  'velmo.inviter-prompt.hidden',
  text => text === '1',
  on => (on ? '1' : ''),
)

/** Asks somebody new who invited them, as long as the server wants to know. */
export function InviterPrompt() {
  const api = useMessenger()
  const hidden = useStore(closed)
  const [asked, setAsked] = useState(false)

  useEffect(() => {
    setAsked(false)
    if (hidden || api.placeholder) return
    return whenAnswered(api.inviterPending(), pending => setAsked(pending === true))
  }, [api, hidden])

  return !hidden && asked && <Card onClose={() => closed.set(true)} />
}
