/*
 * Previews the items about to be shared as one list group: the header gives the full count, the
 * first five get a row, and a footer gives the number left out. A row takes its icon, tint and
 * label from a table keyed by the item's kind.
 */
import { useI18n } from '@/i18n/i18n'
import type { SharedItem } from '@/lib/hand-off/shared'
import { cutText } from '@/lib/text/cut'
import type { IconName } from '@/ui/kit/glyphs'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

const MOST_ROWS = 5
const LONGEST_TEXT = 300

const looks: Record<
  SharedItem['kind'],
  { icon: IconName; tint: string; label: 'photo' | 'video' | 'file' | 'text' }
> = {
  image: { icon: 'image', tint: TILE_COLOR.blue, label: 'photo' },
  video: { icon: 'videocam', tint: TILE_COLOR.purple, label: 'video' },
  file: { icon: 'document', tint: TILE_COLOR.gray, label: 'file' },
  text: { icon: 'text', tint: TILE_COLOR.green, label: 'text' },
}

/** The first of what is shared, and how much more there is. */
export function ToBeSent({ items }: { items: readonly SharedItem[] }) {
  const { text, fill } = useI18n()
  const { share } = text
  // Seven items give 2 here, so five rows and a footer for 2 more; five or fewer give zero or less
  // and no footer.
  const more = items.length - MOST_ROWS
  return (
    <ListGroup
      header={fill(share.what, { count: items.length })}
      footer={more > 0 && fill(share.more, { count: more })}
    >
      {items.slice(0, MOST_ROWS).map((item, at) => {
        const { icon, tint, label } = looks[item.kind]
        // Text is titled by its own trimmed and cut content on up to three lines, other kinds by
        // their name, or by the kind's label when the name is empty.
        const isText = item.kind === 'text'
        return (
          <ListRow
            key={at}
            icon={icon}
            tint={tint}
            title={isText ? cutText(item.text.trim(), 0, LONGEST_TEXT) : item.name || share[label]}
            titleLines={isText ? 3 : 1}
            subtitle={share[label]}
          />
        )
      })}
    </ListGroup>
  )
}
