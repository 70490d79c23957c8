import { useI18n } from '@/i18n/i18n'
import { goBack } from '@/router/back'
import { usePlace } from '@/router/router'
import { IconButton } from '@/ui/kit/IconButton'
import { Txt } from '@/ui/kit/Txt'
import css from './LaterScreen.module.css'

/** Stands for every screen that isn't built yet. */
export default function LaterScreen() {
  const { text } = useI18n()
  const { route } = usePlace()
  return (
    <main className={css.screen} data-later={route}>
      <IconButton icon="chevron-back" accessibilityLabel={text.crash.back} onPress={() => goBack()} />
      <Txt tone="muted">{route}</Txt>
    </main>
  )
}
