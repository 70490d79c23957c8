import { useStartI18n } from '@/i18n/start'
import { VelmoMark } from '@/ui/brand/VelmoMark'
import css from './LockCover.module.css'

/** Hides what it lies over while the app is away. */
export function LockCover() {
  const { passcode } = useStartI18n().text
  return (
    <div className={css.cover} role="img" aria-label={passcode.hidden}>
      <VelmoMark size={72} />
    </div>
  )
}
