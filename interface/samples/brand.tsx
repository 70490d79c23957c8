/*
 * Shows the brand mark in two sizes with the hero, then the set of icons twice. The first row of
 * icons is drawn with no props at all, for their default size and behaviour. The second wraps each
 * icon in a button that turns its looping on and off.
 */
import { type ComponentType, useState } from 'react'
import { CloudSunIcon, MoonIcon, SunIcon } from '@/ui/brand/day-icons'
import { EllipsisIcon } from '@/ui/brand/EllipsisIcon'
import type { MovingIconProps } from '@/ui/brand/moving-icon'
import { CompassIcon, MessageSquareIcon, PhoneIcon, SettingsIcon, UserIcon } from '@/ui/brand/moving-icons'
import { VelmoHero } from '@/ui/brand/VelmoHero'
import { VelmoMark } from '@/ui/brand/VelmoMark'
import { Pressable } from '@/ui/kit/Pressable'
import css from './panel.module.css'

export const title = 'The mark, and icons that move once'

/**
 * The shorthand makes each key the name of its component. That name is the React key in both rows
 * and the spoken label of the button, and the order here is the order on the page.
 */
const icons = {
  MessageSquareIcon,
  PhoneIcon,
  UserIcon,
  SettingsIcon,
  CompassIcon,
  SunIcon,
  MoonIcon,
  CloudSunIcon,
  EllipsisIcon,
}

/**
 * A component of its own so that each icon has its own switch: pressing one leaves the others as
 * they are, which a hook inside the map could not do properly.
 */
function Played({ name, Icon }: { name: string; Icon: ComponentType<MovingIconProps> }) {
  const [on, setOn] = useState(false)
  return (
    <Pressable accessibilityLabel={name} aria-pressed={on} onPress={() => setOn(!on)}>
      <Icon looping={on} size={64} />
    </Pressable>
  )
}

export default function Brand() {
  return (
    <div className={css.column}>
      <div className={css.row}>
        <VelmoMark size={30} />
        <VelmoMark size={96} />
        <VelmoHero />
      </div>
      <div className={css.row}>
        {Object.entries(icons).map(([name, Icon]) => (
          <Icon key={name} />
        ))}
      </div>
      <div className={css.row}>
        {Object.entries(icons).map(([name, Icon]) => (
          <Played key={name} name={name} Icon={Icon} />
        ))}
      </div>
    </div>
  )
}
