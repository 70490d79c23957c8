/*
 * Chooses which small buttons stand beside the composer's text, purely from the props it is given.
 * It keeps no state: presses go straight to the callbacks, and the open or closed look of the
 * keyboard and sticker buttons comes back through props.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { COMPOSER_ICON } from '@/ui/chat/metrics'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './Composer.module.css'
import type { ComposerProps } from './composer-props'

/**
 * Slightly smaller than the composer's other icons; the smiley below is drawn at the full
 * `COMPOSER_ICON` size.
 */
const ICON = COMPOSER_ICON - 2

type ButtonProps = { label: string; onPress: () => void; className?: string; children: ReactNode }

/**
 * `label` is what assistive technology reads, as the children are mostly bare icons.
 */
const Button = ({ label, onPress, className = '', children }: ButtonProps) => (
  <Pressable className={`${css.inner} ${className}`} accessibilityLabel={label} onPress={onPress}>
    {children}
  </Pressable>
)

/**
 * Picked from the composer's props so that it can spread all of its own in here; `empty` is the
 * one thing it has to add.
 */
type Props = Pick<
  ComposerProps,
  | 'botKeyboard'
  | 'botApp'
  | 'onBotCommands'
  | 'scheduledCount'
  | 'onScheduled'
  | 'stickersOpen'
  | 'onStickers'
> & { empty: boolean }

/** The small buttons behind the text. */
export function InnerButtons({
  botKeyboard,
  botApp,
  onBotCommands,
  scheduledCount = 0,
  onScheduled,
  stickersOpen = false,
  onStickers,
  empty,
}: Props) {
  const { text, fill } = useI18n()
  const { bots, chat, miniApp, scheduled } = text
  // The app and the commands button share one place and need an empty field. With both `botApp`
  // and `onBotCommands` given only the app shows, and the first typed text removes it. The
  // scheduled button needs a count above zero as well as its callback, so a count of 3 without
  // `onScheduled` shows nothing.
  return (
    <>
      {botKeyboard && (
        <Button
          label={botKeyboard.open ? bots.keyboardHide : bots.keyboardShow}
          onPress={botKeyboard.onToggle}
        >
          <Icon name={botKeyboard.open ? 'chevron-down' : 'grid-outline'} size={ICON} />
        </Button>
      )}
      {empty && botApp && (
        <Button className={css.app} label={`${miniApp.openApp}: ${botApp.label}`} onPress={botApp.onOpen}>
          <Icon name="apps" size={16} />
          <Txt className={css.appName} variant="calloutStrong" numberOfLines={1}>
            {botApp.label}
          </Txt>
        </Button>
      )}
      {empty && !botApp && onBotCommands && (
        <Button className={css.commands} label={bots.commandsMenu} onPress={onBotCommands}>
          /
        </Button>
      )}
      {scheduledCount > 0 && onScheduled && (
        <Button
          className={css.scheduled}
          label={fill(scheduled.badge, { count: scheduledCount })}
          onPress={onScheduled}
        >
          <Icon name="time-outline" size={ICON} />
        </Button>
      )}
      {onStickers && (
        <Button label={chat.stickers} onPress={onStickers}>
          {stickersOpen ? (
            <Icon name="keypad-outline" size={ICON} />
          ) : (
            <Icon name="happy-outline" size={COMPOSER_ICON} />
          )}
        </Button>
      )}
    </>
  )
}
