import { useI18n } from '@/i18n/i18n'
import type { FormatKind } from '@/lib/text/format'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './FormatBar.module.css'

/** The first four show a letter each, which every language has its own for. */
const buttons = [
  ['bold', 'bold'],
  ['italic', 'italic'],
  ['underline', 'underline'],
  ['strike', 'strike'],
  ['mono', 'mono', 'code-slash'],
  ['spoiler', 'hidden', 'eye-off-outline'],
  ['link', 'link', 'link'],
] as const satisfies [FormatKind, string, IconName?][]

type Props = {
  /** The composer's own distance from the sides. */
  edge: number
  onFormat: (kind: FormatKind) => void
}

/** The marks to choose from while text is selected in the composer. */
export function FormatBar({ edge, onFormat }: Props) {
  const { rich } = useI18n().text
  const letters = Array.from(rich.marks)
  return (
    <Glass
      role="toolbar"
      aria-label={rich.bar}
      radius={22}
      className={css.bar}
      contentClassName={css.buttons}
      style={{ marginInline: edge }}
      // A press must not take the focus, and with it the selection, from the text.
      onMouseDown={event => event.preventDefault()}
    >
      {buttons.map(([kind, label, icon], index) => (
        <Pressable
          key={kind}
          className={`${css.button} ${css[kind] ?? ''}`}
          accessibilityLabel={rich[label]}
          onPress={() => onFormat(kind)}
        >
          {icon ? <Icon name={icon} size={20} /> : letters[index]}
        </Pressable>
      ))}
    </Glass>
  )
}
