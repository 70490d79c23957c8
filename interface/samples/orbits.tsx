/*
 * Draws every orbit around avatars of three sizes, then three of them large, then the picker to
 * choose one from. The picker is told of a reward count and of one granted reward, and reports
 * through onLocked, whose number ends up in the footer.
 */
import { useState } from 'react'
import { ORBITS, REWARD_ORBITS } from '@/lib/orbits/orbits'
import { ListGroup } from '@/ui/kit/ListGroup'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'
import { Orbit } from '@/ui/orbits/Orbit'
import { OrbitPicker } from '@/ui/orbits/OrbitPicker'
import panel from './panel.module.css'

export const title = 'Orbits'

/**
 * The order matters: the large ones are taken from positions 0, 8 and 10, so the joined list needs
 * at least eleven entries.
 */
const orbits = [...ORBITS, ...REWARD_ORBITS]

export default function Orbits() {
  // Null stands for no orbit, which the picker offers under a label of its own.
  const [chosen, choose] = useState<string | null>('velmo')
  const [asked, ask] = useState(0)
  return (
    <div className={panel.column}>
      {[40, 56, 112].map(size => (
        <div key={size} className={panel.row}>
          {orbits.map(({ id }) => (
            <AvatarDecor key={id} size={size} label={id[0]!.toUpperCase()} color="#1B6EF3" decoration={id} />
          ))}
        </div>
      ))}
      <div className={panel.row}>
        {[orbits[0]!, orbits[8]!, orbits[10]!].map(orbit => (
          <Orbit key={orbit.id} orbit={orbit} size={320} planet={30}>
            {orbit.id}
          </Orbit>
        ))}
      </div>
      <ListGroup header="To choose from" footer={`Last locked one takes ${asked} people.`}>
        <OrbitPicker
          label="Orbit"
          noneLabel="No orbit"
          value={chosen}
          onChange={choose}
          rewards={{ count: 5, granted: ['builder'], onLocked: ask }}
        />
      </ListGroup>
    </div>
  )
}
