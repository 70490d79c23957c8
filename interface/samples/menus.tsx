/*
 * Opens one shared popover menu in three ways: with a short list, with a long one, and at a point
 * in the corner of the window. Choosing a row writes its label at the top unless the row brings an
 * onPress of its own.
 */
import { useState } from 'react'
import { usePopoverMenu } from '@/ui/kit/PopoverMenu'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import type { PopoverItem } from '@/ui/kit/popover-item'
import css from './panel.module.css'

export const title = 'Small menus beside a button'

/** They open where there is room; a long one scrolls above its dangerous rows. */
export default function Menus() {
  const [last, setLast] = useState('nothing yet')
  // The function turns what open() is given into rows; here these are rows already, so they pass
  // through unchanged.
  const menu = usePopoverMenu('Sample', (rows: readonly PopoverItem[]) => rows)
  // The label doubles as the key, so labels within one menu must differ. Since more is spread
  // last, it can replace any default.
  const row = (label: string, more: Partial<PopoverItem> = {}): PopoverItem => ({
    key: label,
    icon: 'star-outline',
    label,
    onPress: () => setLast(label),
    ...more,
  })
  const few = [
    row('Delete by itself', { detail: 'a week' }),
    row('Protect', { checked: true }),
    row('A command whose name needs two whole lines'),
    row('Leave', { danger: true }),
  ]
  // Makes 31 rows. The buttons are keyed and labelled by length, so this list and the short one of
  // 4 must not become equally long.
  const many = [...Array.from({ length: 30 }, (_, n) => row(`Command ${n}`)), row('Leave', { danger: true })]
  return (
    <div className={css.column}>
      <p>Last: {last}.</p>
      {[few, many].map(items => (
        <PrimaryButton
          key={items.length}
          label={`${items.length} commands`}
          onPress={() => menu.open(document.activeElement as HTMLElement, items)}
        />
      ))}
      <PrimaryButton
        label="In the lower right corner"
        onPress={() => menu.open({ x: window.innerWidth, y: window.innerHeight }, few)}
      />
      {menu.element}
    </div>
  )
}
