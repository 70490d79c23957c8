import { useEffect, useEffectEvent, useState } from 'react'
import { SAY_HI_HIDDEN } from '@/lib/accounts/areas'
import { haptics } from '@/lib/haptics'
import { useComposerInsets } from '@/lib/layout'
import { storage } from '@/lib/storage/storage'
import type { ChatSession } from '@/providers/messenger/chat/session'
import { useBody } from '@/ui/chat/chat-body'
import { isServiceNotice, SayHiBar, WAVE_STICKER } from '@/ui/chat/notices'
import { useAttempt } from '@/ui/kit/useAttempt'

/** Whether somebody has written, and nothing of mine can lie before what is loaded. */
const knowsAllOfMine = ({ messages, hasOlder, hasNewer }: ChatSession) =>
  !hasNewer &&
  messages.length > 0 &&
  (!hasOlder || messages.some(message => message.mine && message.system && !isServiceNotice(message)))

/** In a group where I haven't written yet. */
export function SayHi() {
  const body = useBody()
  const key = SAY_HI_HIDDEN + body.id
  const [hidden, setHidden] = useState(() => storage.get(key) === '1')
  const { attempt } = useAttempt()
  const { composerEdge } = useComposerInsets(body.embedded)
  const hasWritten = body.use(({ session }) => session.messages.some(({ mine, system }) => mine && !system))
  const isOpen = body.use(
    ({ session, view }) => view === 'messages' && !session.loading && knowsAllOfMine(session),
  )

  const hide = () => {
    storage.set(key, '1')
    setHidden(true)
  }
  // For good: one's own messages may be far back the next time.
  const wrote = useEffectEvent(() => hidden || hide())
  useEffect(() => {
    if (hasWritten) wrote()
  }, [hasWritten])

  async function wave() {
    haptics.tap()
    body.scrollToNewest()
    await attempt(() => body.now().session.sendSticker(WAVE_STICKER, null))
  }
  // Whoever is silent in a topic may have greeted everybody in the general one.
  const isHere = !body.topicId && isOpen
  return isHere && !hasWritten && !hidden && <SayHiBar edge={composerEdge} onWave={wave} onHide={hide} />
}
