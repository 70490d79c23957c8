import type { CSSProperties, ReactNode } from 'react'
import { haptics } from '@/lib/haptics'
import { fonts, type } from '@/theme/tokens'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { ScalePressable } from '@/ui/kit/ScalePressable'
import { Txt } from '@/ui/kit/Txt'
import css from './HeroAction.module.css'

/** The large tiles under a name. */
export const HeroActions = ({ children }: { children: ReactNode }) => (
  <div className={css.row}>{children}</div>
)

/** Of all these texts: what has room for it has room for each of their words. */
export const longestWord = (texts: readonly string[]) =>
  texts
    .flatMap(text => text.split(/\s+/))
    .reduce((longest, word) => (word.length > longest.length ? word : longest), '')

const widths = new Map<string, number>()

/** In multiples of the font size. */
function widthOf(text: string): number {
  const known = widths.get(text)
  if (known) return known
  const pen = document.createElement('canvas').getContext('2d')!
  pen.font = `100px ${fonts[type.caption.font]}`
  const width = pen.measureText(text).width / 100
  widths.set(text, width)
  return width
}

type Props = {
  icon: IconName
  label: string
  onPress: () => void
  /** Makes it a switch. */
  checked?: boolean
  accessibilityLabel?: string
  hint?: string
  /** Stands over the sky of an orbit. */
  space?: boolean
  danger?: boolean
  lines?: number
  /** All tiles of a row with the same word have letters of one size, at which it stays on one line. */
  fit?: string
}

export function HeroAction(props: Props) {
  const { icon, label, onPress, checked, accessibilityLabel, hint, space, danger, lines = 1, fit } = props
  const isSwitch = checked !== undefined
  const press = () => {
    if (!isSwitch) haptics.select()
    onPress()
  }
  const size = { '--width': widthOf(fit ?? label) || 1, '--least': fit ? '7px' : '8.4px' } as CSSProperties
  const inside = (
    <>
      <Icon name={icon} size={24} />
      <span className={css.label} style={size}>
        <Txt variant="caption" numberOfLines={lines}>
          {label}
        </Txt>
      </span>
    </>
  )
  return (
    <ScalePressable
      className={`${css.tile} ${danger ? css.danger : ''} ${space ? css.space : ''}`}
      scale={0.95}
      accessibilityRole={isSwitch ? 'switch' : 'button'}
      aria-checked={checked}
      accessibilityLabel={accessibilityLabel}
      aria-description={hint}
      onPress={press}
    >
      {space ? (
        <span className={css.inside}>{inside}</span>
      ) : (
        <Glass className={css.glass} contentClassName={css.inside}>
          {inside}
        </Glass>
      )}
    </ScalePressable>
  )
}
