import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { LongList } from '@/ui/kit/LongList'
import { PictureTabs } from '@/ui/kit/PictureTabs'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import css from './EmojiGrid.module.css'
import { EMOJI_GROUPS, type EmojiGroup } from './groups'
import { rememberEmoji, useRecentEmoji } from './recent'

const CELL = 44
const LEAST_COLUMNS = 6
/** Left and right of the cells. */
const SIDES = 32

/** The recent emoji come first, and an open grid turns to them until the person has chosen a group. */
function useGroups() {
  const recent = useRecentEmoji()
  const [chosen, choose] = useState(() => ({
    id: recent.length ? 'recent' : EMOJI_GROUPS[0]!.id,
    // As they stood then: whatever is picked moves to the front, and a second press must find the same emoji.
    recent,
    byPerson: false,
  }))
  if (!chosen.byPerson && chosen.recent.length !== recent.length)
    choose({ id: 'recent', recent, byPerson: false })
  const groups: readonly EmojiGroup[] = recent.length
    ? [{ id: 'recent', emoji: chosen.recent }, ...EMOJI_GROUPS]
    : EMOJI_GROUPS
  return {
    groups,
    shown: groups.find(({ id }) => id === chosen.id) ?? groups[0]!,
    choose: (id: EmojiGroup['id']) => choose({ id, recent, byPerson: true }),
  }
}

type Props = {
  /** Of the part that scrolls. */
  height: number
  onPick: (emoji: string) => void
}

/** All emoji by groups. Whatever is picked becomes the most recent one. */
export function EmojiGrid({ height, onPick }: Props) {
  const names = useI18n().text.reactionPicker.groups
  const { groups, shown, choose } = useGroups()
  return (
    <div className={css.grid}>
      <PictureTabs
        tabs={groups.map(({ id, emoji }) => ({
          key: id,
          label: names[id],
          face: id === 'recent' ? '🕘' : emoji[0],
        }))}
        chosen={shown.id}
        onChoose={choose}
      />
      <Txt variant="callout" tone="muted" className={css.caption}>
        {names[shown.id]}
      </Txt>
      <Cells
        group={shown}
        height={height}
        onPick={emoji => {
          rememberEmoji(emoji)
          onPick(emoji)
        }}
      />
    </div>
  )
}

function Cells({ group, height, onPick }: Props & { group: EmojiGroup }) {
  const area = useRef<HTMLDivElement>(null)
  const [columns, setColumns] = useState(0)
  useLayoutEffect(() => {
    const node = area.current!
    const measure = () => setColumns(Math.max(LEAST_COLUMNS, Math.floor((node.clientWidth - SIDES) / CELL)))
    const observer = new ResizeObserver(measure)
    measure()
    observer.observe(node)
    return () => observer.disconnect()
  }, [])
  const rows = useMemo(() => {
    const count = columns && Math.ceil(group.emoji.length / columns)
    return Array.from({ length: count }, (_, n) => group.emoji.slice(n * columns, (n + 1) * columns))
  }, [group.emoji, columns])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another group begins at its top
  useLayoutEffect(() => {
    area.current!.scrollTop = 0
  }, [group.id, columns])
  return (
    <TabStop ref={area} className={css.cells} style={{ height }}>
      <LongList key={`${group.id} ${columns}`} data={rows} keyOf={row => row[0]!} itemSize={CELL}>
        {row => (
          <div key={row[0]} className={css.row} style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}>
            {row.map(emoji => (
              <Pressable
                key={emoji}
                className={css.emoji}
                accessibilityLabel={emoji}
                onPress={() => onPick(emoji)}
              >
                {emoji}
              </Pressable>
            ))}
          </div>
        )}
      </LongList>
    </TabStop>
  )
}
