/*
 * Shows that a file is on its way, with the percentage once it is above zero.
 */
import { fill } from '@/i18n/fill'
import { useI18n } from '@/i18n/i18n'
import { type Readable, useStore } from '@/lib/store'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import css from './viewer.module.css'

/**
 * Stands in where no progress is known: it stays at 0, so no number is drawn, and there is nothing
 * to unsubscribe from.
 */
const noPercent: Readable<number> = { get: () => 0, subscribe: () => () => {} }

export function Arriving({ percent = noPercent }: { percent?: Readable<number> }) {
  const { loading } = useI18n().text.fileView
  const now = useStore(percent)
  return (
    <div className={css.arriving}>
      <Loading />
      {now > 0 && (
        <Txt variant="callout" tone="muted">
          {fill(loading, { percent: now })}
        </Txt>
      )}
    </div>
  )
}
