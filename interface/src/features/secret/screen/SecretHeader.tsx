/*
 * Draws the bar above a secret chat: a way back, the person's picture and name beside a lock, and
 * a line that says where the chat lives. It keeps no state: the screen passes in what `usePeer`
 * found and a function that opens the menu.
 */
import { useI18n } from '@/i18n/i18n'
import { goBack } from '@/router/back'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { useSecretTexts } from '../texts'
import css from './SecretScreen.module.css'

/**
 * Without `onMenu` there is no menu button, as for a chat that has no actions left.
 */
type Props = { name: string; label: string; color: string; avatarUrl?: string; onMenu?: () => void }

export function SecretHeader({ name, label, color, avatarUrl, onMenu }: Props) {
  const { common, chat } = useI18n().text
  // In spite of its name it speaks of this computer or this browser, whichever the page runs in.
  const { phoneOnly } = useSecretTexts()
  return (
    <header className={css.header}>
      <Pressable
        className={css.button}
        hitSlop={12}
        accessibilityLabel={common.close}
        onPress={() => goBack()}
      >
        <Icon name="chevron-back" size={26} />
      </Pressable>
      <Avatar size={38} label={label} color={color} url={avatarUrl} />
      <span className={css.titles}>
        <span className={css.name}>
          <Icon name="lock-closed" size={14} />
          <Txt variant="bodyStrong" role="heading" aria-level={1} numberOfLines={1}>
            {name}
          </Txt>
        </span>
        <Txt variant="caption" tone="muted" numberOfLines={1}>
          {phoneOnly}
        </Txt>
      </span>
      {onMenu && (
        <Pressable className={css.button} hitSlop={8} accessibilityLabel={chat.more} onPress={onMenu}>
          <Icon name="ellipsis-vertical" size={22} />
        </Pressable>
      )}
    </header>
  )
}
