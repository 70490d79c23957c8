/*
 * Plays the sounds of sending and receiving, and previews each incoming sound. The switch claims
 * the audio as a voice message would, so the chat sounds can be heard while something else is
 * playing.
 */
import { useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { playbackOwner, setPlaybackAudio } from '@/lib/audio/focus'
import { INCOMING_SOUNDS, playReceived, playSent, preview } from '@/lib/sounds'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import css from './panel.module.css'

export const title = 'The sounds of a chat'

export default function Sounds() {
  // Widened to a plain record, so that it can be indexed by any sound's id.
  const names: Record<string, string> = useI18n().text.settings.soundNames
  const [playing, setPlaying] = useState(false)
  const owner = useRef('')
  const toggle = () => {
    // Asked for on the first press and then kept, so the audio is released under the same owner
    // that claimed it.
    owner.current ||= playbackOwner('voice')
    setPlaybackAudio(owner.current, !playing)
    setPlaying(!playing)
  }
  return (
    <div className={css.column}>
      <PrimaryButton label="Send" onPress={playSent} />
      <PrimaryButton label="Receive" onPress={() => playReceived()} />
      <Pressable aria-pressed={playing} onPress={toggle}>
        A voice message is playing
      </Pressable>
      <div className={css.row}>
        {INCOMING_SOUNDS.map(({ id, source }) => (
          <Pressable key={id} onPress={() => preview(source)}>
            {names[id]}
          </Pressable>
        ))}
      </div>
    </div>
  )
}
