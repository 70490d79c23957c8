/*
 * Shows a grid of swatches: none, the open orbits, and reward orbits when `rewards` is given. It
 * holds no state: the chosen id comes in as `value`, and a press reports the new one, or null for
 * none. A press on a locked reward goes to `onLocked` instead and leaves the choice alone.
 */
import type { CSSProperties } from 'react'
import { ORBITS, type OrbitDecoration, REWARD_ORBITS } from '@/lib/orbits/orbits'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { SwatchGrid, swatchStyles } from '@/ui/kit/SwatchGrid'
import css from './OrbitPicker.module.css'

export type Rewards = {
  /** How many people joined by my link. */
  count: number
  /** Ids of those that the server gave me. */
  granted: readonly string[]
  /** Somebody would like one that takes `need` people. */
  onLocked: (need: number) => void
}

type Props = {
  value: string | null
  onChange: (orbit: string | null) => void
  label: string
  noneLabel: string
  /** Without them only those open to everybody are offered. */
  rewards?: Rewards
}

/** Orbits to choose from. */
export const OrbitPicker = ({ value, onChange, label, noneLabel, rewards }: Props) => (
  <SwatchGrid>
    <Pressable
      className={`${swatchStyles.swatch} ${css.swatch}`}
      accessibilityLabel={noneLabel}
      aria-pressed={value === null}
      onPress={() => onChange(null)}
    >
      <Icon name="close" size={20} />
    </Pressable>
    {ORBITS.map((orbit, at) => (
      <Pressable
        key={orbit.id}
        className={`${swatchStyles.swatch} ${css.swatch}`}
        accessibilityLabel={`${label} ${at + 1}`}
        aria-pressed={value === orbit.id}
        onPress={() => onChange(orbit.id)}
      >
        <Small orbit={orbit} />
      </Pressable>
    ))}
    {rewards && <RewardSwatches {...rewards} value={value} onChange={onChange} label={label} />}
  </SwatchGrid>
)

type RewardProps = Rewards & Pick<Props, 'value' | 'onChange' | 'label'>

/**
 * An orbit marked `grant` stays hidden until its id is among the granted ones. The one already
 * chosen is shown in any case, so that the grid still has a pressed swatch for it.
 */
const RewardSwatches = ({ count, granted, onLocked, value, onChange, label }: RewardProps) =>
  REWARD_ORBITS.filter(({ id, grant }) => !grant || granted.includes(id) || value === id).map(orbit => {
    const { id, need = 0 } = orbit
    // With 2 people joined, an orbit that needs 3 is locked and one that needs 2 is open. Without
    // a `need` it is compared with 0. The swatch is marked with `aria-disabled` alone, because a
    // locked one must still take the press that calls `onLocked`.
    const locked = count < need
    return (
      <Pressable
        key={id}
        className={`${swatchStyles.swatch} ${css.swatch} ${css.reward}`}
        style={{ '--dot': orbit.dot } as CSSProperties}
        accessibilityLabel={`${label} ${id} ${need}`}
        aria-pressed={value === id}
        aria-disabled={locked}
        onPress={() => (locked ? onLocked(need) : onChange(id))}
      >
        <Small orbit={orbit} />
        {locked && (
          <span className={swatchStyles.lock}>
            <Icon name="lock-closed" size={10} />
          </span>
        )}
      </Pressable>
    )
  })

/**
 * A still miniature: the ring is a coloured border, and the planet an image with an empty `alt`,
 * as the swatch around it carries the label.
 */
const Small = ({ orbit: { ring, planet } }: { orbit: OrbitDecoration }) => (
  <span className={css.orbit} style={{ borderColor: ring }}>
    <img className={css.planet} src={planet.uri} alt="" draggable={false} />
  </span>
)
