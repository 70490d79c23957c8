/*
 * Shows a link as a QR code with its short form below, in a sheet that is open for as long as
 * `url` is set. The caller owns that state: `onClose` has to clear `url`, or the sheet stays.
 */
import { useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { shortLink } from '@/lib/links/invite'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { QrCode } from '@/ui/kit/QrCode'
import { SheetCancel } from '@/ui/kit/sheet'
import { Txt } from '@/ui/kit/Txt'
import css from './InviteQr.module.css'

type Props = {
  /** Visible while there is one. */
  url: string | undefined
  /**
   * Serves as the visible heading and as the label of the sheet.
   */
  title: string
  onClose: () => void
}

/** A link to be scanned from this screen. */
export function InviteQr({ url, title, onClose }: Props) {
  const { common } = useI18n().text
  // While it fades away it still shows the code.
  const last = useRef('')
  // Written while rendering, so that the code and the text below already use the new address in
  // the same pass. `undefined` leaves the earlier one in place.
  last.current = url ?? last.current
  return (
    <CardSheet visible={url !== undefined} label={title} onClose={onClose} className={css.place}>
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
    </CardSheet>
  )
}
