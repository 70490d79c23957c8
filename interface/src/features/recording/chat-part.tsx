/*
 * Joins voice recording to a chat. `useRecording` gives the composer its microphone button and the
 * line that replaces the text, while `Leaving` draws nothing and sends the recording once the chat
 * is out of sight. Both reach the same recording through `recordingIn(body)`. They also share
 * `stolenIn`: the button sets it and the leave guard reads it.
 */
import { useEffect } from 'react'
import { watchDesktopWindow } from '@/lib/desktop/desktop'
import { useAppLock } from '@/lib/lock/lock'
import { canDo } from '@/lib/messenger/not-ready'
import { createStore, useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { useFocused, useLeaveGuard } from '@/router/router'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { chatPart, perChat } from '@/ui/chat/parts'
import type { ComposerProps } from '@/ui/composer/composer-props'
import { MicButton } from './MicButton'
import { RecordingInfo } from './RecordingInfo'
import { learnWhetherAllowed, recordingIn } from './recording'

/** A swipe that the system takes from the button may be its own way back. */
const STOLEN_MS = 1500
const stolenIn = perChat(() => createStore(false))

function useRecording(body: ChatBody): Partial<ComposerProps> {
  const recording = recordingIn(body)
  const state = useStore(recording.state)
  // Whoever may no longer write here loses the composer, and with it the way to end a recording.
  useEffect(() => () => void recording.end('send'), [recording])
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (!canDo(body.api(), 'sendVoice')) return {}
  const note = (stolen: boolean) => {
    if (!stolen) return
    stolenIn(body).set(true)
    later(STOLEN_MS, () => stolenIn(body).set(false))
  }
  return {
    recording: state.mode === 'off' ? undefined : <RecordingInfo {...state} />,
    onCancelRecording: () => void recording.end('cancel'),
    microphone: (
      <MicButton
        mode={state.mode}
        level={recording.level}
        onStart={mode => void recording.start(mode)}
        onRelease={() => void recording.release()}
        onLock={stolen => {
          // The flag goes up before the recording changes, so the guard can be in place when the
          // system's own gesture arrives.
          note(stolen)
          recording.free()
        }}
        onCancel={stolen => {
          note(stolen)
          void recording.end('cancel')
        }}
        onSend={() => void recording.end('send')}
      />
    ),
  }
}

const stay = () => {}

/** What was said is sent when nobody sees any more that it records. */
function Leaving() {
  const body = useBody()
  const locked = useAppLock().locked
  // Locking the app counts as leaving: `seen` turns false, the cleanup runs and `leave` sends what
  // was said.
  const seen = useFocused() && !locked
  const stolen = useStore(stolenIn(body))
  useLeaveGuard(stolen ? stay : null)
  useEffect(() => {
    if (!seen) return
    void learnWhetherAllowed()
    const recording = recordingIn(body)
    const leave = recording.attend()
    // A hidden desktop window sends the recording as well, but the chat stays attended, so a new
    // one can start without mounting again.
    const stop = watchDesktopWindow(state => state === 'hidden' && void recording.end('send'))
    return () => {
      stop()
      leave()
    }
  }, [body, seen])
  return null
}

export const part = chatPart({ useComposer: useRecording, Over: Leaving })
