import { boundedWait } from '@/lib/timers'

export type MicProblem = 'denied' | 'missing' | 'unsupported' | 'busy'

const PROBLEMS: [problem: MicProblem, names: RegExp][] = [
  ['denied', /^(NotAllowed|PermissionDenied|Security)Error$/],
  ['missing', /^(NotFound|DevicesNotFound|Overconstrained)Error$/],
  ['unsupported', /^(NotSupported|Type)Error$/],
]

/** Why a microphone didn't open. */
export const micProblemOf = (error: unknown): MicProblem =>
  PROBLEMS.find(([, names]) => names.test((error as Error | null)?.name ?? ''))?.[0] ?? 'busy'

const canRecord = () =>
  globalThis.isSecureContext !== false &&
  Boolean(navigator.mediaDevices?.getUserMedia) &&
  typeof MediaRecorder !== 'undefined'

/** Whether the browser opens the microphone without asking the person first. */
export async function micAllowed(): Promise<boolean> {
  const asked = navigator.permissions?.query({ name: 'microphone' as PermissionName })
  return asked ? (await boundedWait(asked))?.state === 'granted' : false
}

/** One for the page: browsers allow few. */
let context: AudioContext | undefined

/** Call it in the person's own press, or the browser keeps the meter silent. */
export function wakeMeter() {
  try {
    context ??= new AudioContext()
    void context.resume().catch(() => {})
  } catch {
    // It records without a meter.
  }
}

function createMeter(stream: MediaStream) {
  if (!context) return { level: () => undefined, end() {} }
  const source = context.createMediaStreamSource(stream)
  const analyser = context.createAnalyser()
  const samples = new Float32Array(analyser.fftSize)
  source.connect(analyser)
  return {
    level() {
      if (context?.state !== 'running') return undefined
      analyser.getFloatTimeDomainData(samples)
      const power = samples.reduce((sum, each) => sum + each * each, 0) / samples.length
      return power > 0 ? 10 * Math.log10(power) : -160
    },
    end: () => source.disconnect(),
  }
}

/** What a recorder has handed over, and how long that lasts. */
export type Recorded = { file: Blob; durationMs: number }

export type Recorder = {
  /** False once the microphone has gone or fallen silent by itself. */
  isLive(): boolean
  /** In decibels; undefined where nothing measures it. */
  level(): number | undefined
  /** Lets go of the microphone, whatever the recorder does. */
  stop(): Promise<Recorded>
}

const PIECE_MS = 1000
const STOP_MS = 4000
/** In bits per second. */
const SPEECH = 48_000
const PREFERRED = 'audio/mp4'

export const letGo = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop()
}

/** Records until it is stopped, and then lets go of the stream, whatever the recorder does. */
export function recordStream(stream: MediaStream, type: string, options: MediaRecorderOptions) {
  const mimeType = MediaRecorder.isTypeSupported(type) ? type : undefined
  const recorder = new MediaRecorder(stream, { ...options, mimeType })
  const pieces: Blob[] = []
  const startedAt = performance.now()
  let durationMs = 0
  // Handed over every second, so that a recorder that hangs costs a second and not the message.
  recorder.ondataavailable = ({ data }) => {
    pieces.push(data)
    durationMs = performance.now() - startedAt
  }
  recorder.start(PIECE_MS)
  return {
    isRunning: () => recorder.state === 'recording',
    async stop(): Promise<Recorded> {
      const endedAt = performance.now()
      if (recorder.state !== 'inactive') {
        const stopped = new Promise<true>(done => {
          recorder.onstop = () => done(true)
        })
        recorder.stop()
        if (await boundedWait(stopped, STOP_MS)) durationMs = endedAt - startedAt
      }
      letGo(stream)
      const file = new Blob(pieces, { type: (recorder.mimeType || type).split(';')[0] })
      return { file, durationMs: Math.round(durationMs) }
    },
  }
}

/** The one place that opens a microphone to record speech. Fails as `micProblemOf` can tell. */
export async function startRecorder(audioBitsPerSecond = SPEECH): Promise<Recorder> {
  if (!canRecord()) throw Object.assign(new Error('no recorder'), { name: 'NotSupportedError' })
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  const [track] = stream.getAudioTracks()
  try {
    const recording = recordStream(stream, PREFERRED, { audioBitsPerSecond })
    const meter = createMeter(stream)
    return {
      isLive: () => recording.isRunning() && track?.readyState === 'live' && !track.muted,
      level: meter.level,
      stop() {
        meter.end()
        return recording.stop()
      },
    }
  } catch (error) {
    letGo(stream)
    throw error
  }
}
