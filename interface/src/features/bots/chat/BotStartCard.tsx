/*
 * Draws the card with avatar, name and description that stands in a bot's chat, with a start
 * button below it. It keeps no state of its own: the caller decides with `canStart` whether there
 * is a button, and `onStart` does the work of a press.
 */
import type { ComponentProps } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { BotInfo } from '@/lib/messenger/areas/bots'
import { Avatar } from '@/ui/kit/Avatar'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './panels.module.css'

type Props = {
  title: string
  avatar: Pick<ComponentProps<typeof Avatar>, 'label' | 'color' | 'url'>
  /**
   * While this is null, or when its description is empty, the card shows the general `startCopy`
   * text instead.
   */
  info: BotInfo | null
  canStart: boolean
  onStart: () => void
}

/** Stands in a chat with a bot until something is said there. */
export function BotStartCard({ title, avatar, info, canStart, onStart }: Props) {
  const { bots } = useI18n().text
  return (
    <div className={css.start}>
      <div className={css.card}>
        <Avatar {...avatar} size={72} />
        <Txt variant="headline" numberOfLines={2}>
          {title}
        </Txt>
        <Txt variant="overline" tone="muted">
          {bots.aboutBot}
        </Txt>
        <Txt className={css.about} variant="callout">
          {info?.description || bots.startCopy}
        </Txt>
      </div>
      {canStart && (
        <div className={css.button}>
          <PrimaryButton label={bots.start} onPress={onStart} />
        </div>
      )}
    </div>
  )
}
