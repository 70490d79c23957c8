/*
 * A toolbar with one button for each entry of `EFFECTS`, which hands the id of the pressed one to
 * its owner and plays nothing itself. The buttons show the glyphs, except that `velmi` gets the
 * mascot's drawn face, and their spoken names come from the current language.
 */
import { useI18n } from '@/i18n/i18n'
import { EFFECTS } from '@/lib/messenger/effects'
import { ScalePressable } from '@/ui/kit/ScalePressable'
import { TabStop } from '@/ui/kit/TabStop'
import { VelmiArt } from './art/Velmi'
import css from './EffectRow.module.css'

type Props = {
  label: string
  onPick: (effect: string) => void
}

/** All effects in two lines, in the colour of the text around them. */
export function EffectRow({ label, onPick }: Props) {
  const { names } = useI18n().text.effects
  return (
    <TabStop role="toolbar" aria-label={label} className={css.row}>
      {EFFECTS.map(({ id, glyph }) => (
        <ScalePressable
          key={id}
          scale={0.92}
          hitSlop={4}
          className={css.effect}
          accessibilityLabel={names[id as keyof typeof names]}
          onPress={() => onPick(id)}
        >
          {id === 'velmi' ? <VelmiArt size={30} mood="face" /> : glyph}
        </ScalePressable>
      ))}
    </TabStop>
  )
}
