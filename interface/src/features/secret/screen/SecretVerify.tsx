import { useMemo } from 'react'
import { AppModal } from '@/ui/kit/AppModal'
import { Txt } from '@/ui/kit/Txt'
import { fingerprintOf } from '../engine/fingerprint'
import type { SecretChat } from '../engine/records'
import { useSecretTexts } from '../texts'
import css from './SecretVerify.module.css'

/** The digits in two lines of four groups. */
function linesOf(hex: string): string[] {
  const groups = hex.match(/.{8}/g) ?? []
  return [groups.slice(0, 4), groups.slice(4)].map(line => line.join(' '))
}

/** What both people compare, so that they know that nobody stands between them. */
export function SecretVerify({ chat, onClose }: { chat: SecretChat | null; onClose: () => void }) {
  const texts = useSecretTexts()
  const seen = useMemo(() => chat && fingerprintOf(chat), [chat])
  // Whoever marks the digits doesn't want to leave.
  const close = () => {
    if (getSelection()?.isCollapsed !== false) onClose()
  }
  return (
    <AppModal
      visible={Boolean(seen)}
      transparent
      animationType="fade"
      accessibilityLabel={texts.verify}
      onRequestClose={onClose}
    >
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape closes it */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press anywhere closes it */}
      <div className={css.scrim} onClick={close}>
        {seen && (
          <div className={css.card}>
            <Txt variant="headline">{texts.verify}</Txt>
            <span className={css.emoji} data-testid="secret-fingerprint-emoji">
              {seen.emoji.join(' ')}
            </span>
            <code className={css.hex} data-testid="secret-fingerprint-hex">
              {linesOf(seen.hex).map(line => (
                <span key={line}>{line}</span>
              ))}
            </code>
            <Txt tone="muted">{texts.verifyCopy}</Txt>
          </div>
        )}
      </div>
    </AppModal>
  )
}
