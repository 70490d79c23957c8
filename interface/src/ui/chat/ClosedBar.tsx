import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import css from './ClosedBar.module.css'
import measures from './metrics.module.css'

type Props = {
  icon: IconName
  words: string
  /** What stays free below it and at its sides. */
  pad: number
  edge: number
}

/** In place of the composer, says why nobody writes there, or not I. */
export function ClosedBar({ icon, words, pad, edge }: Props) {
  return (
    <div className={measures.composer} style={{ paddingInline: edge, paddingBottom: pad }}>
      <div className={css.bar}>
        <Icon name={icon} size={16} />
        <Txt variant="callout" tone="muted">
          {words}
        </Txt>
      </div>
    </div>
  )
}
