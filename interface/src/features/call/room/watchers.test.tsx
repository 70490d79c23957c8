// @vitest-environment jsdom
import type { Room } from 'livekit-client'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { pause } from '@/lib/timers'
import { RoomContext } from './room'
import { MicGuard } from './watchers'

it('whoever takes their time to forbid the microphone is asked once', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  const forbid = () => Promise.reject(new DOMException('No', 'NotAllowedError'))
  // The guard first asks at 3000 ms and is refused at 13,000. Its rounds at 6000, 9000 and 12,000
  // fall in between and must not ask again.
  const setMicrophoneEnabled = vi.fn(() => pause(10_000).then(forbid))
  const room = { localParticipant: { getTrackPublication: () => undefined, setMicrophoneEnabled } }
  const refused = vi.fn()
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <RoomContext value={room as unknown as Room}>
        <MicGuard enabled onRefused={refused} onMissing={() => {}} />
      </RoomContext>,
    ),
  )
  // Ends right at the refusal: the guard is still enabled, so its round at 15,000 ms would ask a
  // second time.
  await vi.advanceTimersByTimeAsync(13_000)
  expect([setMicrophoneEnabled, refused].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
  await act(async () => root.unmount())
  vi.useRealTimers()
})
