import { setCallAudioBusy } from '@/lib/audio/focus'
import { keepScreenOn } from '@/lib/keep-screen-on'
import { holdActiveCall, onHangUpRequest } from '@/providers/messenger/held-calls'
import { router } from '@/router/router'
import { type RunningCall, setRunningCall } from './running'

/** A page that goes unmounts nothing. */
function onPageLeft(run: () => void): () => void {
  addEventListener('pagehide', run)
  return () => removeEventListener('pagehide', run)
}

type Held = RunningCall & {
  hangUp: () => void
  leavePage: () => void
}

/** What a call takes from the rest of the app while it runs; the answer gives it back. */
export function holdForCall(call: Held, screen: string): () => void {
  const callId = {
    get current() {
      return call.id.get()
    },
  }
  const stops = [
    holdActiveCall(call.conversationId, callId),
    router.letLast(screen),
    keepScreenOn(),
    onHangUpRequest(id => {
      if (id && id.toLowerCase() !== callId.current?.toLowerCase()) return false
      call.hangUp()
      return true
    }),
    setRunningCall(call),
    onPageLeft(call.leavePage),
  ]
  setCallAudioBusy(true)
  return () => {
    setCallAudioBusy(false)
    for (const stop of stops) stop()
  }
}
