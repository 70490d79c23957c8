/*
 * Keeps the one piece of audio or video that a sticker's sound is cut from, with the window that
 * is cut out of it. A take from the microphone and a picked file end in the same step, which makes
 * an object URL, measures it and sets the window. Recording and picking begin only while the step
 * is 'rests', so neither starts during the other. A ref holds the current URL and whether the view
 * is still there, for work that ends late.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { micProblemOf } from '@/lib/audio/microphone'
import { notice } from '@/lib/dialogs'
import { pickFiles } from '@/lib/media/pick'
import { clampWindow, LONGEST_PIECE, SHORTEST_PIECE, type TrimWindow } from '@/lib/media/trim'
import { forgetDecoded, soundDuration } from '@/lib/sticker-sounds/make'
import { playStickerSound, stickerSoundBusy, stopStickerSound } from '@/lib/sticker-sounds/play'
import { recordTake } from './recording'
import { STICKER_SOURCE_MAX_BYTES } from './sources'

type Source = { uri: string; duration: number }

/** What a sticker's sound is cut from: a recording or a file. All of it goes when its view does. */
export function useSoundSource() {
  const { chat, stickerSound } = useI18n().text
  const [source, setSource] = useState<Source | null>(null)
  const [cut, setCut] = useState<TrimWindow>({ start: 0, length: LONGEST_PIECE })
  const [step, go] = useState<'rests' | 'picks' | 'records'>('rests')
  const [elapsed, setElapsed] = useState(0)
  const take = useRef<ReturnType<typeof recordTake> | null>(null)
  const held = useRef<{ uri: string | null; open: boolean }>({ uri: null, open: false })

  useEffect(() => {
    const mine = held.current
    // Set here and not as the initial value, so that an effect that runs again after its cleanup
    // opens it again.
    mine.open = true
    return () => {
      mine.open = false
      take.current?.drop()
      stopStickerSound()
      forgetDecoded()
      if (mine.uri) URL.revokeObjectURL(mine.uri)
      mine.uri = null
    }
  }, [])

  /** Without a `length` the first seconds of it. */
  async function use(file: Blob, length?: number) {
    const uri = URL.createObjectURL(file)
    // A missing or zero duration falls back to the seconds that the recorder counted, and without
    // those to 0.
    const duration = (await soundDuration(uri)) || length || 0
    // The view may go while the duration is read. Its cleanup has run by then and didn't know this
    // URL, so it is revoked here.
    if (!held.current.open) {
      forgetDecoded()
      return URL.revokeObjectURL(uri)
    }
    // The former URL goes only now, so the earlier source can still be played while the new one is
    // measured.
    if (held.current.uri) URL.revokeObjectURL(held.current.uri)
    held.current.uri = uri
    setSource({ uri, duration })
    // A take measured at 3.1 seconds asks for a window of 3.1, a file for LONGEST_PIECE from its
    // start; both are clamped to the duration.
    setCut(clampWindow({ start: 0, length: length ? duration : LONGEST_PIECE }, duration))
  }

  function record() {
    if (step !== 'rests') return
    stopStickerSound()
    if (stickerSoundBusy()) return notice(stickerSound.busy)
    setElapsed(0)
    go('records')
    take.current = recordTake({
      onTick: setElapsed,
      async onEnd(made) {
        // Without a take nothing is said and the earlier source stays. The step rests only after
        // `use` has ended, so nothing new starts while a take is measured.
        if (made && made.seconds < SHORTEST_PIECE) notice(stickerSound.tooShort)
        else if (made) await use(made.file, made.seconds)
        go('rests')
      },
      onFail(error) {
        go('rests')
        if (micProblemOf(error) === 'denied') notice(stickerSound.micDenied)
        else notice(chat.micBusy, chat.micBusyCopy)
      },
    })
  }

  async function pick() {
    if (step !== 'rests') return
    stopStickerSound()
    go('picks')
    const [file] = (await pickFiles({ accept: 'audio/*,video/*' })) ?? []
    // The size is checked before the file is opened, and a file chosen after the view has gone
    // gets no URL.
    if (file && file.size > STICKER_SOURCE_MAX_BYTES) notice(stickerSound.tooBig)
    else if (file && held.current.open) await use(file)
    go('rests')
  }

  async function listen() {
    if (source && (await playStickerSound(source.uri, cut)) === 'busy') notice(stickerSound.busy)
  }

  return { source, cut, setCut, step, elapsed, record, stop: () => take.current?.stop(), pick, listen }
}
