/*
 * Draws the panel that stands where a conversation would be: an icon and a title, with an
 * introduction, an explanation and one button where the caller gives them.
 */
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { SecretIntro } from '../conversation/SecretIntro'
import css from './panels.module.css'

type Props = {
  icon: IconName
  title: string
  /**
   * An empty string leaves the paragraph out, as for a chat that is gone while secret chats are
   * supported.
   */
  copy: string
  action?: { label: string; onPress: () => void }
  /** Says what a secret chat is as well. */
  intro?: boolean
}

/** A chat without a conversation, and why. */
export const SecretNotice = ({ icon, title, copy, action, intro }: Props) => (
  <div className={css.panel}>
    {intro && <SecretIntro />}
    <Icon name={icon} size={40} className={css.icon} />
    <Txt variant="headline">{title}</Txt>
    {copy && (
      <Txt tone="muted" className={css.copy}>
        {copy}
      </Txt>
    )}
    {action && (
      <Pressable className={`${css.button} ${css.plain}`} onPress={action.onPress}>
        {action.label}
      </Pressable>
    )}
  </div>
)
