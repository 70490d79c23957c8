import { useI18n } from '@/i18n/i18n'
import { useScreenGuard, useScreenshots } from '@/lib/screen-guard/screen-guard'
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import { useBody } from './chat-body'
import { Veil } from './Veil'

/** Keeps a protected chat, and what can be seen once, out of screenshots. */
export function Guard() {
  const { vanish } = useI18n().text
  const body = useBody()
  const { guarded, vanishes } = body.use(({ privacy, layers }) => {
    const guarded = Boolean(privacy?.protected) || layers.has('viewOnce')
    return { guarded, vanishes: guarded || Boolean(privacy?.autoDeleteSeconds) }
  })
  const { veiled } = useScreenGuard(guarded)
  useScreenshots(vanishes, () => void body.api().noteScreenshot(body.id, body.now().layers.has('viewOnce')))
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
