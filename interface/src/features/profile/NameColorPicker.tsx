/*
 * Draws a small sample chat in the chosen name colour and, below it, the swatches to choose from.
 * It holds no choice of its own: a press reports through onChange, and the caller passes the new
 * value back in, which recolours the sample and moves the pressed mark. The value is an index into
 * NAME_COLORS, which nameTone turns into a colour for the current scheme.
 */
import type { CSSProperties, ReactNode } from 'react'
import { useTheme } from '@/theme/provider'
import { NAME_COLORS, nameTone } from '@/theme/tokens'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { SwatchGrid, swatchStyles } from '@/ui/kit/SwatchGrid'
import { Txt } from '@/ui/kit/Txt'
import css from './NameColorPicker.module.css'

type Props = {
  /** Index of a name colour; null: that of the avatar. */
  value: number | null
  /**
   * Gets null from the first swatch, the one in the avatar's colour, and the index from the
   * others.
   */
  onChange: (value: number | null) => void
  /** Shown in the sample; a view of its own, so that typing it draws nothing else. */
  name: ReactNode
  /**
   * Stands in for the name's tone where nameTone has none, and fills the first swatch.
   */
  avatarColor: string
  labels: {
    none: string
    /** Of the nth swatch, from 1. */
    pick: (n: number) => string
    /**
     * Appears twice: as the other person's message, and as the words quoted in the reply to it.
     */
    sample: string
    reply: string
  }
}

/** The colour of a name, and how it looks in a chat. */
export const NameColorPicker = ({ name, onChange, ...given }: Props) => (
  <>
    <Sample name={name} {...given} />
    <Swatches onChange={onChange} {...given} />
  </>
)

function Sample({ value, name, avatarColor, labels }: Omit<Props, 'onChange'>) {
  const { scheme } = useTheme()
  // Handed to the stylesheet as custom properties, which CSSProperties doesn't list, hence the
  // cast. The name falls back to the avatar's colour; the filled tone has no fallback here.
  const tones = {
    '--name': nameTone(value, scheme) ?? avatarColor,
    '--filled': nameTone(value, scheme, true),
  } as CSSProperties
  return (
    <div className={css.sample} style={tones} data-contrast="colours" aria-hidden>
      <div className={css.theirs}>
        <Txt className={css.name} variant="caption" numberOfLines={1}>
          {name}
        </Txt>
        {labels.sample}
      </div>
      <div className={css.mine}>
        <div className={css.quote}>
          <Txt className={css.quoted} variant="caption" numberOfLines={1}>
            {name}
          </Txt>
          <Txt className={css.words} variant="caption" numberOfLines={1}>
            {labels.sample}
          </Txt>
        </div>
        {labels.reply}
      </div>
    </div>
  )
}

function Swatches({ value, avatarColor, labels, onChange }: Omit<Props, 'name'>) {
  const { scheme } = useTheme()
  // Indices count from 0 and labels from 1: the third swatch reports 2 and is read out as number
  // 3.
  const swatch = (color: string) => ({ '--fill': color }) as CSSProperties
  return (
    <SwatchGrid>
      <Pressable
        className={swatchStyles.swatch}
        style={swatch(avatarColor)}
        accessibilityLabel={labels.none}
        aria-pressed={value === null}
        onPress={() => onChange(null)}
      >
        <Icon name="person" size={18} />
      </Pressable>
      {NAME_COLORS.map((_, index) => (
        <Pressable
          key={index}
          className={swatchStyles.swatch}
          style={swatch(nameTone(index, scheme)!)}
          accessibilityLabel={labels.pick(index + 1)}
          aria-pressed={value === index}
          onPress={() => onChange(index)}
        />
      ))}
    </SwatchGrid>
  )
}
