/*
 * Shows a profile's backdrop for whichever orbit is chosen from a row of buttons, the reward
 * orbits first and 'none' last. The frame is positioned and isolated, so layers placed inside the
 * backdrop stack within it and not among the buttons.
 */
import { useState } from 'react'
import { SpaceBackdrop } from '@/features/people/profile/backdrop/SpaceBackdrop'
import { ORBITS, REWARD_ORBITS } from '@/lib/orbits/orbits'
import { Pressable } from '@/ui/kit/Pressable'
import panel from './panel.module.css'

export const title = 'Skies of profiles'

const orbits = [...REWARD_ORBITS, ...ORBITS].map(({ id }) => id)

export default function ProfileSkies() {
  const [chosen, choose] = useState('comet')
  return (
    <>
      <div className={panel.row}>
        {[...orbits, 'none'].map(id => (
          <Pressable key={id} aria-pressed={id === chosen} onPress={() => choose(id)}>
            {id}
          </Pressable>
        ))}
      </div>
      <div style={{ position: 'relative', height: 700, marginTop: 12, isolation: 'isolate' }}>
        <SpaceBackdrop decoration={chosen} />
      </div>
    </>
  )
}
