import { useEffect } from 'react'
import ringback from '@/../assets/sounds/ringback.wav'
import ringtone from '@/../assets/sounds/ringtone.mp3'
import { createPlayer } from '@/lib/audio/player'

export const ringtoneSound = ringtone
export const ringbackSound = ringback

/** Sounds over and over while `playing`. A page that is silent yet begins with the next press or key. */
export function useLoopingSound(sound: string, playing: boolean) {
  useEffect(() => {
    if (!playing) return
    const player = createPlayer(sound)
    const stop = new AbortController()
    const { signal } = stop
    player.watch(({ finished }) => {
      if (!finished) return
      player.seek(0)
      void player.play()
    })
    const start = () => void player.play().then(plays => plays && stop.abort())
    for (const event of ['pointerdown', 'keydown'])
      window.addEventListener(event, start, { capture: true, signal })
    start()
    return () => {
      stop.abort()
      player.release()
    }
  }, [sound, playing])
}
