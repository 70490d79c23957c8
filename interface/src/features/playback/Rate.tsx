/*
 * Shows the player's speed in the person's locale and passes a press to `cycleRate`. The new rate
 * comes back through `playback`, so nothing is kept here.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { useStore } from '@/lib/store'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import css from './playback.module.css'
import { cycleRate } from './player'
import { playback } from './playing'

/** How fast it plays; a press takes the next of three. */
export function Rate() {
  const { text, locale } = useI18n()
  // The locale sets the decimal sign: 1.5 reads 1,5× in German.
  const rate = `${useStore(playback, now => now.rate).toLocaleString(locale)}×`
  return (
    <Pressable
      className={`${measures.voiceRate} ${css.rate}`}
      hitSlop={6}
      accessibilityLabel={`${text.chat.videoSpeed} ${rate}`}
      onPress={() => {
        haptics.select()
        cycleRate()
      }}
    >
      {rate}
    </Pressable>
  )
}
