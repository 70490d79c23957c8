/*
 * Shows two location cards at fixed places and a sheet for sending one's own location. The second
 * card lies a thousandth of a degree short of the 180° meridian, the edge where longitudes wrap
 * round.
 */
import { useState } from 'react'
import { LocationCard } from '@/features/places/LocationCard'
import { LocationSheet } from '@/features/places/LocationSheet'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Places'

export default function Places() {
  const [sharing, share] = useState(false)
  const [said, say] = useState('')
  return (
    <div className={css.column}>
      <ListGroup>
        <ListRow title="My location" onPress={() => share(true)} />
      </ListGroup>
      <Txt>{said}</Txt>
      <LocationCard place={{ lat: 43.25, lng: 76.9 }} width={260} mine={false} />
      <LocationCard place={{ lat: 43.25, lng: 179.999 }} width={200} mine={false} />
      <LocationSheet
        visible={sharing}
        onSend={place => {
          // Printed as JSON, so the exact fields that the sheet sends can be read on the page.
          say(JSON.stringify(place))
          share(false)
        }}
        onClose={() => share(false)}
      />
    </div>
  )
}
