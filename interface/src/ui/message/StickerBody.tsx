/*
 * Draws the body of a sticker message: the picture as one pressable and, once a sound is known, a
 * small mark beside it that plays or stops that sound. `useSound` finds the sound, may start it by
 * itself for a message that has just come, and stops it when the view goes. Its `used` flag ties
 * the two pressables together: `press` gives the sticker's sound one turn, and after that the mark
 * is the way to hear it again.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useAppActive } from '@/lib/app-active'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import { serverNow } from '@/lib/server-time'
import { markAutoplayed, wasAutoplayed } from '@/lib/sticker-sounds/autoplay'
import { playStickerSound, stopStickerSound, useSoundPlaying } from '@/lib/sticker-sounds/play'
import { stickerSoundOf, stickerSoundUri, useStickerSoundsVersion } from '@/lib/sticker-sounds/registry'
import { isCustomSticker } from '@/lib/stickers/custom'
import { showToast } from '@/lib/toast'
import { useFocused } from '@/router/router'
import { useLook } from '@/theme/appearance'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import type { BodyProps } from './kinds'
import css from './media.module.css'
import { StickerBubble } from './StickerBubble'

/**
 * Compared with the server's clock, so a wrong clock on the device doesn't matter. A message
 * exactly 120,000 ms old is no longer new.
 */
const FRESH_MS = 120_000

/** The sound of a message's sticker; `used`: somebody has heard it here. */
function useSound({ message, fresh }: BodyProps) {
  const { stickerSound } = useI18n().text
  const { id, body, mine, createdAt } = message
  useStickerSoundsVersion()
  // The sound sent with the message comes first; the registry is asked only for one's own sticker.
  // With neither, `uri` stays undefined and the sticker counts as silent.
  const file = message.stickerSound ?? (mine ? stickerSoundOf(body)?.file : null)
  const uri = file ? stickerSoundUri(file) : undefined
  const playing = useSoundPlaying(uri)
  const [used, use] = useState(false)
  const byItself = useLook('stickerSound')
  const focused = useFocused()
  const seen = useAppActive() && focused

  const start = useEffectEvent(() => {
    const isNew = fresh && serverNow() - Date.parse(createdAt) < FRESH_MS
    // The effect runs on mounting and when `uri` changes, not when `seen` does. A sound held back
    // because the chat was out of sight therefore doesn't start when the chat is looked at again.
    if (!uri || !byItself || !isNew || !seen || wasAutoplayed(id)) return
    // Noted outside the component, because `used` begins as false again when the list mounts the
    // message anew.
    markAutoplayed(id)
    use(true)
    // The answer is dropped: nobody pressed anything, so a busy or failed start shows no toast,
    // unlike in `toggle`.
    void playStickerSound(uri)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once its sound is known
  useEffect(() => start(), [uri])
  // With its chat goes its sound.
  const stop = useEffectEvent(() => playing && used && stopStickerSound())
  // The empty list keeps the cleanup for the unmount, while the effect event still reads the
  // latest `playing` and `used`. Without `used`, a bubble that never started the sound could cut
  // it off for another one with the same `uri`.
  useEffect(() => () => void stop(), [])

  async function toggle() {
    if (!uri) return
    // Set before the wait, so a second press on the sticker during loading already goes on to the
    // pack. It stays set after a failure; the mark is then the way to try again.
    use(true)
    if (playing) return stopStickerSound()
    const answer = await playStickerSound(uri)
    if (answer === 'busy') showToast({ text: stickerSound.busy })
    if (answer === 'failed') showToast({ text: stickerSound.notLoaded })
  }
  return { has: uri !== undefined, playing, used, toggle }
}

/**
 * The first press is for what the sticker has: a sound, and its motion where those that people made stand still. The
 * next one opens its pack.
 */
export function StickerBody(props: BodyProps) {
  const { message, onOpenStickerPack } = props
  const { chat, stickerSound } = useI18n().text
  const autoplay = useLook('gifAutoplay')
  const [started, start] = useState(false)
  const sound = useSound(props)
  const frozen = !autoplay && !started && isCustomSticker(message.body)

  function press() {
    if (frozen) start(true)
    // A frozen sticker with an unheard sound starts both at once, and the second press opens the
    // pack. If the sound has already started by itself, a moving sticker opens the pack at the
    // first press.
    if (sound.has && !sound.used) void sound.toggle()
    else if (!frozen) onOpenStickerPack?.()
  }
  return (
    <div className={css.sounding}>
      <Pressable
        accessibilityLabel={sound.has ? stickerSound.badge : onOpenStickerPack && chat.stickers}
        // The label alone wouldn't tell one sticker from another.
        aria-description={stickerEmoji(message.body) ?? message.stickerEmoji ?? undefined}
        disabled={!onOpenStickerPack && !frozen && !sound.has}
        onPress={press}
      >
        <StickerBubble id={message.body} emoji={message.stickerEmoji} play={autoplay || started} />
      </Pressable>
      {sound.has && (
        <Pressable
          className={css.soundMark}
          data-mine={message.mine || undefined}
          data-playing={sound.playing || undefined}
          hitSlop={8}
          accessibilityLabel={sound.playing ? stickerSound.stop : stickerSound.listen}
          onPress={() => void sound.toggle()}
        >
          <Icon name={sound.playing ? 'volume-high' : 'volume-medium'} size={15} />
        </Pressable>
      )}
    </div>
  )
}
