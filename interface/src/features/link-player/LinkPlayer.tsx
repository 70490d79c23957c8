/*
 * Frames a service's player in a modal, provided that safeEmbed accepts its address. An accepted
 * address shows the modal and stops the app's own playback; a refused one leaves the modal hidden,
 * closes the player and opens the shared page in the system. The parent holds the address, so
 * closing only asks it to let go through onClose.
 */
import { useEffect } from 'react'
import { stopPlayback } from '@/features/playback/entry'
import { useI18n } from '@/i18n/i18n'
import { safeEmbed } from '@/lib/messenger/players'
import { openInSystem } from '@/router/open-link'
import { AppModal } from '@/ui/kit/AppModal'
import { Pressable } from '@/ui/kit/Pressable'
import css from './LinkPlayer.module.css'

const ALLOWED =
  "autoplay; encrypted-media; picture-in-picture; fullscreen; camera 'none'; microphone 'none'; geolocation 'none'"

/**
 * Continues a query that is there and starts one otherwise: /embed/abc becomes
 * /embed/abc?autoplay=1.
 */
const playing = (embed: string) => `${embed}${embed.includes('?') ? '&' : '?'}autoplay=1`

type Props = {
  /** Address of a player; null while nothing plays. */
  url: string | null
  /** The link as it was shared. */
  page: string
  onClose: () => void
}

/** Plays a film or a song over the chat, in its service's own player. */
export function LinkPlayer({ url, page, onClose }: Props) {
  const { text } = useI18n()
  const embed = safeEmbed(url)
  // Null is left out, or an idle player would open a page.
  const refused = url !== null && !embed

  const openPage = () => {
    // Closing comes first, so the player is on its way out before the system takes over.
    onClose()
    openInSystem(page)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a link is refused once.
  useEffect(() => {
    if (refused) openPage()
  }, [refused])

  const plays = embed !== undefined
  // Depends on whether something plays, not on the address, so going straight from one film to
  // another doesn't run it again.
  useEffect(() => {
    if (plays) void stopPlayback()
  }, [plays])

  return (
    <AppModal
      visible={plays}
      transparent
      animationType="fade"
      accessibilityLabel={text.chat.playHere}
      onRequestClose={onClose}
    >
      <div className={css.layer}>
        <Pressable
          className={css.backdrop}
          focusable={false}
          accessibilityLabel={text.common.cancel}
          onPress={onClose}
        />
        <iframe
          className={css.frame}
          src={embed && playing(embed)}
          title={text.chat.playHere}
          allow={ALLOWED}
          allowFullScreen
        />
        <div className={css.buttons}>
          <Pressable className={css.button} onPress={openPage}>
            {text.chat.openLink}
          </Pressable>
          <Pressable className={css.button} onPress={onClose}>
            {text.common.done}
          </Pressable>
        </div>
      </div>
    </AppModal>
  )
}
