import { useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { shortLink } from '@/lib/links/invite'
import { Glass } from '@/ui/backdrop/Glass'
import { AppModal } from '@/ui/kit/AppModal'
import { QrCode } from '@/ui/kit/QrCode'
import { SheetBackdrop, SheetCancel, SheetRise } from '@/ui/kit/sheet'
import { Txt } from '@/ui/kit/Txt'
import css from './InviteQr.module.css'

type Props = {
  /** Visible while there is one. */
  url: string | undefined
  title: string
  onClose: () => void
}

/** A link to be scanned from this screen. */
export function InviteQr({ url, title, onClose }: Props) {
  const { common } = useI18n().text
  // While it fades away it still shows the code.
  const last = useRef('')
  last.current = url ?? last.current
  return (
    <AppModal
      visible={url !== undefined}
      transparent
      animationType="fade"
      accessibilityLabel={title}
      onRequestClose={onClose}
    >
      <SheetBackdrop onPress={onClose} />
      <SheetRise className={css.place}>
        <Glass strong className={css.card} contentClassName={css.inside}>
          <Txt variant="headline" numberOfLines={2}>
            {title}
          </Txt>
          <QrCode text={last.current} size={212} />
          <Txt className={css.link} variant="callout" tone="muted">
            {shortLink(last.current)}
          </Txt>
        </Glass>
        <SheetCancel label={common.done} onPress={onClose} />
      </SheetRise>
    </AppModal>
  )
}
