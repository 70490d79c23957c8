// @vitest-environment jsdom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { ListRow } from './ListRow'

/**
 * Titles in the order in which Txt was rendered. A row here has no other text, so one entry stands
 * for one drawing of a row.
 */
const drawn: string[] = []
vi.mock('./Txt', () => ({
  Txt: ({ children }: { children: string }) => {
    drawn.push(children)
    return children
  },
}))

function Switches() {
  const [on, setOn] = useState<number[]>([])
  return Array.from({ length: 500 }, (_, n) => (
    <ListRow
      key={n}
      title={`Row ${n}`}
      toggle={{
        value: on.includes(n),
        // Closes over the list of its own render, so calling an outdated onChange would drop the
        // flips made since.
        onChange: to => setOn(to ? [...on, n] : on.filter(each => each !== n)),
      }}
    />
  ))
}

it('draws only the row whose switch was flipped, and flips from what the list shows now', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.body.appendChild(document.createElement('div'))
  const root = createRoot(page)
  act(() => root.render(<Switches />))
  const rows = page.querySelectorAll<HTMLElement>('[role=switch]')
  const on = () => [...rows].flatMap((row, n) => (row.ariaChecked === 'true' ? [n] : []))
  // The first render has put all 500 titles in here; from now on only redraws count.
  drawn.length = 0

  act(() => rows[250]!.click())
  expect(drawn).toEqual(['Row 250'])
  act(() => rows[7]!.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', bubbles: true })))
  expect(drawn).toEqual(['Row 250', 'Row 7'])
  // Row 250 must still be on: had row 7 called the onChange of the first render, the result would
  // be [7] alone. The order is that of the rows, not of the flips.
  expect(on()).toEqual([7, 250])
  act(() => rows[250]!.click())
  expect(on()).toEqual([7])
  act(() => root.unmount())
})
