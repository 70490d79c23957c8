import { stopPlayback } from '@/features/playback/entry'
import { attempt } from '@/lib/attempt'
import { setRecordingAudio } from '@/lib/audio/focus'
import {
  micAllowed,
  micProblemOf,
  type Recorded,
  type Recorder,
  startRecorder,
  wakeMeter,
} from '@/lib/audio/microphone'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import { askBeforeClosing } from '@/lib/page-guard'
import { createStore } from '@/lib/store'
import { boundedWait, every, later } from '@/lib/timers'
import type { ChatBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { askAgain, tellCut, tellProblem, tellUnreadable } from './notices'
import { readMp4, voiceVerdict } from './verdict'
import { micStep, watchFrom } from './watch'

const TICK_MS = 250
const METER_WAKES_MS = 900
const PATIENCE_MS = 4000
/** The finger had left while the browser still asked. */
const PROMPT_GAP_MS = 700

export type RecordingState = {
  /** `hold`: for as long as a finger holds the button; `free`: without it. */
  mode: 'off' | 'hold' | 'free'
  /** When the sound began; null until it has. */
  since: number | null
}

const OFF: RecordingState = { mode: 'off', since: null }

/** One recording, from the press on. */
type Take = {
  /** It was ended before it began. */
  ended: boolean
  recorder: Recorder | null
  startedAt: number
  /** The button is held through the browser's question, which ends the hold. */
  asked: boolean
  began: Promise<boolean>
  stopWatch: () => void
  stillMine: () => boolean
}

/** Whether the browser is known to open the microphone without a question. */
let allowed = false
/** The recorder before this one may still be letting go. */
let stopping: Promise<unknown> = Promise.resolve()

/** Keeps Escape from the chat and the page open, and gives the caret back to the text that was being written. */
function takeComposer(body: ChatBody) {
  const wrote = body.composer.current?.has(document.activeElement)
  const close = body.open('recording', () => {})
  const letPageGo = askBeforeClosing()
  return () => {
    close()
    letPageGo()
    // Once the text is shown again.
    if (wrote) later(0, () => body.composer.current?.takeCaret())
  }
}

export const recordingIn = perChat(createRecording)

function createRecording(body: ChatBody) {
  const state = createStore(OFF)
  let take: Take | null = null
  let seen = true
  let finish = () => {}

  function show(next: RecordingState) {
    const wasOff = state.get().mode === 'off'
    if (wasOff && next.mode !== 'off') finish = takeComposer(body)
    state.set(next)
    if (next.mode === 'off') finish()
  }

  async function begin(own: Take): Promise<boolean> {
    await boundedWait(stopping, PATIENCE_MS)
    if (own.ended) return false
    setRecordingAudio('voice', true)
    let recorder: Recorder | undefined
    try {
      recorder = await startRecorder()
    } finally {
      if (!recorder || own.ended) {
        stopping = recorder?.stop() ?? stopping
        if (!take || take === own) setRecordingAudio('voice', false)
      }
    }
    if (own.ended) return false
    allowed = true
    own.recorder = recorder
    own.startedAt = performance.now()
    own.stopWatch = watch(own)
    show({ ...state.get(), since: own.startedAt })
    body.now().session.notifyActivity('voice')
    haptics.tap()
    return true
  }

  async function start(mode: 'hold' | 'free') {
    // Where nobody sees it, nothing would end it.
    if (take || !seen) return
    void stopPlayback()
    wakeMeter()
    const asked = mode === 'hold' && !allowed
    const own: Take = {
      ended: false,
      recorder: null,
      startedAt: 0,
      asked,
      began: Promise.resolve(false),
      stopWatch: () => {},
      stillMine: accountScope(body.api()),
    }
    take = own
    show({ mode: asked ? 'free' : mode, since: null })
    own.began = begin(own).catch(error => {
      if (!own.ended) tellProblem(body, micProblemOf(error))
      return false
    })
    if (!(await own.began) && take === own) {
      take = null
      show(OFF)
    }
  }

  /** Looks after the microphone while it records. */
  function watch(own: Take) {
    let known = watchFrom(own.startedAt)
    let repairing = false
    const restart = async () => {
      await own.recorder?.stop()
      if (own.ended) return
      const recorder = await startRecorder()
      if (own.ended) return recorder.stop()
      own.recorder = recorder
      own.startedAt = performance.now()
      known = watchFrom(own.startedAt, true)
      show({ ...state.get(), since: own.startedAt })
    }
    return every(TICK_MS, () => {
      if (repairing || !own.recorder) return
      const sample = { at: performance.now(), live: own.recorder.isLive(), level: own.recorder.level() }
      // The meter wakes a moment after the recorder; without one, all counts as sound.
      if (sample.level === undefined && sample.at - known.startedAt < METER_WAKES_MS) return
      const { next, action } = micStep(known, sample)
      known = next
      if (action === 'silent') void end('silent')
      if (action === 'lost') void end('lost')
      if (action !== 'restart') return
      repairing = true
      restart().then(
        () => {
          repairing = false
        },
        // By now another one may record.
        () => (own.ended ? undefined : end('silent')),
      )
    })
  }

  async function end(why: 'send' | 'cancel' | 'silent' | 'lost') {
    const own = take
    if (!own) return
    take = null
    own.ended = true
    show(OFF)
    body.now().session.notifyActivity()
    own.stopWatch()
    // The browser may still ask for the microphone, for as long as nobody answers.
    if (!own.recorder) return setRecordingAudio('voice', false)
    const heldMs = performance.now() - own.startedAt
    const recorded = own.recorder.stop()
    stopping = recorded
    const made = await recorded
    if (!take) setRecordingAudio('voice', false)
    if (!own.stillMine()) return
    if (why === 'silent') tellNothing('silent')
    else if (why !== 'cancel') await send(made, heldMs, why === 'lost')
  }

  const tellNothing = (why: 'silent' | 'empty') =>
    askAgain(body, why, seen ? () => void start('free') : undefined)

  async function send({ file, durationMs: recordedMs }: Recorded, heldMs: number, lost: boolean) {
    const bytes = await file.arrayBuffer().catch(() => null)
    const mp4 = bytes && readMp4(bytes)
    const sound = mp4?.audioBytes ?? file.size
    const verdict = voiceVerdict({ heldMs, recordedMs, bytes: sound, fileMs: mp4?.durationMs })
    if (verdict.kind === 'short') return
    if (!bytes || !sound) return tellUnreadable(body)
    if (verdict.kind === 'empty') return tellNothing('empty')
    const { durationMs, cut } = verdict
    haptics.tap()
    const { replyTo } = body.takeReply()
    body.scrollToNewest()
    if (lost || cut) tellCut(body, durationMs)
    const { common, chat } = body.text()
    await attempt(
      () =>
        body
          .now()
          .session.sendVoice({ uri: URL.createObjectURL(file), mime: file.type, durationMs }, replyTo),
      { title: common.error, otherwise: chat.voiceFailed },
    )
  }

  return {
    state,
    start,
    end,
    level: () => take?.recorder?.level(),
    /** While the person sees the chat; the answer sends what was said until then. */
    attend() {
      seen = true
      return () => {
        seen = false
        void end('send')
      }
    },
    /** Goes on without the finger. */
    free() {
      if (take) show({ ...state.get(), mode: 'free' })
    },
    /** The finger has left the button. */
    async release() {
      const own = take
      const releasedAt = performance.now()
      if (!own || !(await own.began) || take !== own) return
      if (own.asked || own.startedAt - releasedAt > PROMPT_GAP_MS) show({ ...state.get(), mode: 'free' })
      else await end('send')
    },
  }
}

export async function learnWhetherAllowed() {
  allowed ||= await micAllowed()
}
