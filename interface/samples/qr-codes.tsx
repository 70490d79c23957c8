/*
 * Draws two codes for scanning: a long link on its own, and a shorter, smaller one with an avatar
 * laid in as its child.
 */
import { Avatar } from '@/ui/kit/Avatar'
import { QrCode } from '@/ui/kit/QrCode'
import css from './panel.module.css'

export const title = 'Codes to scan'

export default function QrCodes() {
  return (
    <div className={css.column}>
      <QrCode text="https://velmo.example/j/abcdefghijklmnopqrstuvwx" size={212} />
      <QrCode text="https://velmo.example/u/alice" size={168}>
        <Avatar label="A" color="#4F8FD9" size={46} />
      </QrCode>
    </div>
  )
}
