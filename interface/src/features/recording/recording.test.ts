// @vitest-environment jsdom
import { Blob as NodeBlob } from 'node:buffer'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatBody } from '@/ui/chat/chat-body'

/**
 * Counts recorders that were let go; a microphone left open shows up here as a missing call.
 */
const stopped = vi.fn()
/**
 * Read afresh at each tick, so a test can turn the sound off and on in mid-recording.
 */
let loudness = -20
/**
 * Stands for the person answering the browser. Each `startRecorder` replaces it, so a test that
 * needs an earlier question must keep its function.
 */
let answer: (allowed: boolean) => void

vi.mock('@/lib/audio/microphone', () => ({
  // Not allowed beforehand, so the first hold in a test counts as one that has to ask.
  micAllowed: async () => false,
  micProblemOf: () => 'denied',
  wakeMeter: () => {},
  startRecorder: () =>
    new Promise((resolve, reject) => {
      const recorder = {
        isLive: () => true,
        level: () => loudness,
        async stop() {
          stopped()
          return { file: new NodeBlob([new Uint8Array(30_000)], { type: 'audio/webm' }), durationMs: 3000 }
        },
      }
      answer = allowed => (allowed ? resolve(recorder) : reject(new Error('no')))
    }),
}))
vi.mock('./notices', () => ({
  tellProblem: vi.fn(),
  askAgain: vi.fn(),
  tellCut: vi.fn(),
  tellUnreadable: vi.fn(),
}))

async function open() {
  // Imported here rather than at the top: after `resetModules` each test gets a recording module
  // with fresh `allowed` and `stopping`.
  const { recordingIn } = await import('./recording')
  const { passArea, nameAccount } = await import('@/lib/messenger/account-scope')
  const sendVoice = vi.fn(async () => {})
  const api = {} as ReturnType<ChatBody['api']>
  nameAccount(api, 'me')
  const body = {
    api: () => api,
    text: () => ({ common: {}, chat: {} }),
    now: () => ({ session: { sendVoice, notifyActivity() {} } }),
    open: () => () => {},
    takeReply: () => ({ replyTo: 'answered', quote: null }),
    scrollToNewest() {},
    composer: { current: null },
  } as unknown as ChatBody
  const { askAgain } = await import('./notices')
  return { ...recordingIn(body), sendVoice, passArea, askAgain: vi.mocked(askAgain) }
}

/**
 * Moves no time but lets waiting promises run. `begin` waits for the previous recorder first, so
 * `answer` is set only after this.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.resetModules()
  vi.useFakeTimers()
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:voice' }))
  stopped.mockClear()
  loudness = -20
})

// `start` sees that the browser must ask and shows `free` from the beginning. `release` then waits
// for the answer and goes on recording instead of sending.
test('a button let go while the browser still asks records on, and goes out with its reply', async () => {
  const { start, release, end, state, sendVoice } = await open()
  void start('hold')
  await settle()
  void release()
  await vi.advanceTimersByTimeAsync(2000)
  answer(true)
  await settle()
  expect(state.get()).toMatchObject({ mode: 'free', since: expect.any(Number) })
  await vi.advanceTimersByTimeAsync(3000)
  await end('send')
  expect(sendVoice).toHaveBeenCalledWith(
    { uri: 'blob:voice', mime: 'audio/webm', durationMs: 3000 },
    'answered',
  )
})

test('a clock that is set back while somebody speaks costs them nothing', async () => {
  const { start, end, sendVoice } = await open()
  void start('free')
  await settle()
  answer(true)
  await vi.advanceTimersByTimeAsync(3000)
  // Only the date goes back a minute; `performance.now()` runs on, so the hold still measures
  // about four seconds and isn't taken for a slip.
  vi.setSystemTime(Date.now() - 60_000)
  await vi.advanceTimersByTimeAsync(1000)
  await end('send')
  expect(sendVoice).toHaveBeenCalledOnce()
})

test('a recording that is called off while the browser asks lets go of the microphone', async () => {
  const { start, end, state, sendVoice } = await open()
  void start('free')
  await settle()
  // There is no recorder yet, so `end` can only mark the take as ended and free the audio claim.
  await end('cancel')
  // Nobody may ever answer: messages sound all the same.
  const { recordingAudioBusy } = await import('@/lib/audio/focus')
  expect(recordingAudioBusy()).toBe(false)
  // The late yes still delivers a recorder. `begin` finds its take ended and stops it, which is
  // the one stop expected below.
  answer(true)
  await settle()
  expect([state.get().mode, stopped.mock.calls.length, sendVoice.mock.calls.length]).toEqual(['off', 1, 0])
})

test('what was said for one account never goes out for the next', async () => {
  const { start, end, sendVoice, passArea } = await open()
  void start('free')
  await settle()
  answer(true)
  await vi.advanceTimersByTimeAsync(3000)
  // The account changes before the end: the recorder is still stopped, but `stillMine` then fails
  // and nothing is sent.
  passArea('somebody else')
  await end('send')
  expect([stopped.mock.calls.length, sendVoice.mock.calls.length]).toEqual([1, 0])
})

test('a microphone that fails to start anew ends only its own recording', async () => {
  const { start, end, state } = await open()
  loudness = -160
  void start('free')
  await settle()
  answer(true)
  // Two seconds of silence make the watch stop the recorder and ask for another, whose open
  // question is kept in `failSecond`.
  await vi.advanceTimersByTimeAsync(2500)
  const failSecond = answer
  await end('cancel')
  loudness = -20
  void start('free')
  await settle()
  answer(true)
  await settle()
  // The first recording's restart fails while the second one runs. Without the check on
  // `own.ended` this would end the second as silent.
  failSecond(false)
  await settle()
  expect(state.get()).toMatchObject({ mode: 'free', since: expect.any(Number) })
})

test('in a chat that was left nothing is recorded again', async () => {
  const { start, attend, state, askAgain } = await open()
  const leave = attend()
  loudness = -160
  void start('free')
  await settle()
  answer(true)
  // Silence leads to one restart, answered below; when the new recorder stays silent too, the
  // recording ends and the retry is offered.
  await vi.advanceTimersByTimeAsync(2500)
  answer(true)
  await vi.advanceTimersByTimeAsync(2500)
  const [, why, again] = askAgain.mock.lastCall!
  expect([why, state.get().mode]).toEqual(['silent', 'off'])
  leave()
  // The retry was handed out while the chat was still seen. Pressed after leaving, it must stop at
  // the `seen` check in `start`.
  again!()
  await settle()
  expect(state.get().mode).toBe('off')
})
