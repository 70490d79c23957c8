import { useI18n } from '@/i18n/i18n'
import { useScreenGuard, useScreenshots } from '@/lib/screen-guard/screen-guard'
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import { useBody } from './chat-body'
import { Veil } from './Veil'

/** Keeps the window out of screenshots, and covers what is around it where that can't be done. */
export function ScreenGuard({ on }: { on: boolean }) {
  const { vanish } = useI18n().text
  const { veiled } = useScreenGuard(on)
  return (
    veiled && (
      <Veil>
        <Icon name="shield-checkmark" size={44} />
        <Txt variant="headline">{vanish.veilTitle}</Txt>
        <Txt tone="muted">{vanish.veilCopy}</Txt>
      </Veil>
    )
  )
}

/** Keeps a protected chat, and what can be seen once, out of screenshots. */
export function Guard() {
  const body = useBody()
  const { guarded, vanishes } = body.use(({ guarded, privacy, layers }) => {
    const once = layers.has('viewOnce')
    return {
      guarded: guarded || once,
      vanishes: once || Boolean(privacy?.protected || privacy?.autoDeleteSeconds),
    }
  })
  useScreenshots(vanishes, () => void body.api().noteScreenshot(body.id, body.now().layers.has('viewOnce')))
  return <ScreenGuard on={guarded} />
}
