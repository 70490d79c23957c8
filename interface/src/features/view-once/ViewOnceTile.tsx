/*
 * Draws a tile from its props alone, without loading the media: a "1" sign, the name of the kind
 * and a line that depends on whose message it is.
 */
import { useI18n } from '@/i18n/i18n'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './view-once.module.css'

/**
 * Leaving out onOpen disables the tile, which still shows its texts.
 */
type Props = { kind: 'image' | 'video'; mine: boolean; width: number; onOpen?: () => void }

/** Stands in the chat for what can be seen once. */
export function ViewOnceTile({ kind, mine, width, onOpen }: Props) {
  const { vanish } = useI18n().text
  const name = kind === 'video' ? vanish.viewOnceVideo : vanish.viewOncePhoto
  return (
    <Pressable
      className={`${css.tile} ${mine ? css.mine : ''}`}
      style={{ width }}
      accessibilityLabel={`${name}, ${vanish.viewOnce}`}
      disabled={!onOpen}
      onPress={onOpen}
    >
      <span className={css.once}>1</span>
      <span className={css.about}>
        <Txt variant="bodyStrong">{name}</Txt>
        <Txt variant="callout">{mine ? vanish.viewOnceMine : vanish.viewOnceTap}</Txt>
      </span>
    </Pressable>
  )
}
