/*
 * Shows the name colour picker for a short name and for a very long one. Both are bound to the
 * same value, so a choice in one shows in the other.
 */
import { useState } from 'react'
import { NameColorPicker } from '@/features/profile/NameColorPicker'
import { avatarColors } from '@/theme/tokens'
import { ListGroup } from '@/ui/kit/ListGroup'
import css from './panel.module.css'

export const title = 'Colours of a name'

const labels = {
  none: 'Like avatar',
  pick: (n: number) => `Colour ${n}`,
  sample: 'How do you like it?',
  reply: 'Looks great!',
}

export default function NameColours() {
  const [value, choose] = useState<number | null>(null)
  // The position of a name also picks its avatar colour, so avatarColors needs at least as many
  // entries as there are names.
  return (
    <div className={css.column}>
      {['Ann Lee', 'Somebody with a name as long as names can ever be'].map((name, at) => (
        <ListGroup key={name}>
          <NameColorPicker
            value={value}
            onChange={choose}
            name={name}
            avatarColor={avatarColors[at]!}
            labels={labels}
          />
        </ListGroup>
      ))}
    </div>
  )
}
