import { Avatar } from '@/ui/kit/Avatar'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

export const title = 'Avatars that fail'

/** `&from=` in the address names another server; by default there is nothing, and the rows keep trying. */
const server = new URLSearchParams(window.location.search).get('from') ?? ''

export default function AvatarsThatFail() {
  return (
    <ListGroup header="Thirty rows, three pictures">
      {Array.from({ length: 30 }, (_, n) => (
        <ListRow
          key={n}
          left={
            <Avatar
              label={`${n % 3}`}
              color={TILE_COLOR.indigo}
              size={40}
              url={`${server || window.location.origin}/velmo-avatars/${n % 3}.svg`}
            />
          }
          title={`Person ${n + 1}`}
        />
      ))}
    </ListGroup>
  )
}
