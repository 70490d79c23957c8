/*
 * Draws a card that explains secret chats, with a title and a list of lines taken from the texts.
 */
import { Icon } from '@/ui/kit/Icon'
import { Txt } from '@/ui/kit/Txt'
import { useSecretTexts } from '../texts'
import css from './SecretIntro.module.css'

/** What a secret chat is, above its first message and where one begins. */
export function SecretIntro() {
  // Each line of `intro` is its own key, so no two may be the same.
  const { introTitle, intro } = useSecretTexts()
  return (
    <section className={css.card}>
      <span className={css.title}>
        <Icon name="lock-closed" size={18} />
        <Txt variant="headline">{introTitle}</Txt>
      </span>
      <ul className={css.lines}>
        {intro.map(line => (
          <Txt key={line} variant="callout" tone="muted" role="listitem" className={css.line}>
            {line}
          </Txt>
        ))}
      </ul>
    </section>
  )
}
