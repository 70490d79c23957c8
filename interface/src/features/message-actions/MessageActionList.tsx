import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { SheetRow, SheetSeparator } from '@/ui/kit/sheet'
import { compactRows, type MessageActionRow } from './action-rows'
import { moreBelow } from './fit-menu'
import css from './MessageActionList.module.css'

type Props = {
  main: readonly MessageActionRow[]
  danger: readonly MessageActionRow[]
  run: (row: MessageActionRow) => void
  dense: boolean
  /** How high the rows may get that scroll: the dangerous ones always stay in view. */
  listMax: number
  /** It stands in a menu. */
  menu?: boolean
}

/** The rows of a message's menu: first those wanted most, then all. */
export function MessageActionList({ main, danger, run, dense, listMax, menu }: Props) {
  const { chat } = useI18n().text
  const [whole, showAll] = useState(false)
  const { primary, rest } = compactRows(main)
  const list = useRef<HTMLDivElement>(null)
  // Else the focus would go on from the row that is gone to the next one: to "Delete".
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the others come
  useLayoutEffect(() => {
    if (whole) list.current!.querySelectorAll<HTMLElement>('button')[main.indexOf(rest[0]!)]?.focus()
  }, [whole])
  const shared = { dense, accessibilityRole: menu ? 'menuitem' : 'button' } as const
  const draw = (rows: readonly MessageActionRow[]) =>
    rows.map(row => {
      const { key, icon, label, danger } = row
      return <SheetRow key={key} {...shared} {...{ icon, label, danger }} onPress={() => run(row)} />
    })
  return (
    <>
      <Scrolling ref={list} max={listMax}>
        {draw(whole ? main : primary)}
        {!whole && rest.length > 0 && (
          <SheetRow
            {...shared}
            icon="ellipsis-horizontal-circle-outline"
            label={chat.more}
            onPress={() => showAll(true)}
          />
        )}
      </Scrolling>
      {main.length > 0 && danger.length > 0 && <SheetSeparator />}
      {draw(danger)}
    </>
  )
}

type ScrollingProps = { ref: RefObject<HTMLDivElement | null>; max: number; children: ReactNode }

/** Says by a button that there is more below. */
function Scrolling({ ref: box, max, children }: ScrollingProps) {
  const { chat } = useI18n().text
  const [more, setMore] = useState(false)
  const look = () => {
    const { scrollHeight, clientHeight, scrollTop } = box.current!
    setMore(moreBelow(scrollHeight, clientHeight, scrollTop))
  }
  // Whatever was drawn may have another height.
  useLayoutEffect(look)
  const toEnd = () => box.current?.scrollTo({ top: box.current.scrollHeight, behavior: 'smooth' })
  return (
    <div className={css.place}>
      <div ref={box} className={css.rows} style={{ maxHeight: max }} onScroll={look}>
        {children}
      </div>
      {more && (
        <Pressable
          className={css.more}
          focusable={false}
          accessibilityLabel={chat.moreActions}
          onPress={toEnd}
        >
          <Icon name="chevron-down" size={16} />
        </Pressable>
      )}
    </div>
  )
}
