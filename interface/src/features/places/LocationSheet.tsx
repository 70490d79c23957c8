import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Glass } from '@/ui/backdrop/Glass'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Spinner } from '@/ui/kit/Spinner'
import { SheetBackdrop, SheetCancel, SheetRise } from '@/ui/kit/sheet'
import { Txt } from '@/ui/kit/Txt'
import { MapView } from './MapView'
import css from './places.module.css'
import { currentPlace, type Place } from './position'

type Finding = 'finding' | 'denied' | 'failed' | Place

type Props = { visible: boolean; onSend: (place: Place) => void; onClose: () => void }

/** Finds where the person is, and sends it when they say so. */
export function LocationSheet({ visible, onSend, onClose }: Props) {
  const { title } = useI18n().text.location
  return (
    <AppModal
      visible={visible}
      transparent
      animationType="fade"
      accessibilityLabel={title}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      <SheetRise className={css.sheet}>
        <Glass strong contentClassName={css.content}>
          <Txt variant="headline" role="heading" aria-level={1}>
            {title}
          </Txt>
          <Found onSend={onSend} />
        </Glass>
        <SheetCancel onPress={onClose} />
      </SheetRise>
    </AppModal>
  )
}

/** Stands here for as long as the sheet is open: what is found later changes nothing. */
function Found({ onSend }: Pick<Props, 'onSend'>) {
  const { text, fill } = useI18n()
  const { location } = text
  const [found, setFound] = useState<Finding>('finding')
  const latest = useRef(0)

  async function look() {
    latest.current += 1
    const turn = latest.current
    setFound('finding')
    const next = await currentPlace().catch(() => 'failed' as const)
    if (turn === latest.current) setFound(next)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: it looks once by itself
  useEffect(() => {
    void look()
    return () => {
      latest.current += 1
    }
  }, [])

  if (found === 'finding')
    return (
      <div className={css.state} role="status">
        <Spinner />
        <Txt tone="muted">{location.finding}</Txt>
      </div>
    )
  if (found === 'denied' || found === 'failed')
    return (
      <>
        <div className={css.state} role="status">
          <Icon name={found === 'denied' ? 'lock-closed' : 'location'} size={32} />
          <Txt variant={found === 'denied' ? 'bodyStrong' : 'body'}>{location[found]}</Txt>
          {found === 'denied' && (
            <Txt variant="callout" tone="muted">
              {location.deniedCopy}
            </Txt>
          )}
        </div>
        <PrimaryButton label={location.retry} onPress={() => void look()} />
      </>
    )
  const { accuracy } = found
  return (
    <>
      <MapView place={found} width={300} height={174} />
      {accuracy !== null && accuracy > 0 && (
        <Txt variant="callout" tone="muted">
          {fill(location.accuracy, { meters: Math.max(1, Math.round(accuracy)) })}
        </Txt>
      )}
      <PrimaryButton label={location.send} onPress={() => onSend(found)} />
    </>
  )
}
