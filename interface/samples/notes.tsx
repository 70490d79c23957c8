/*
 * Puts the note editor, the drawing sheet and the name prompt on one page and shows what each of
 * them hands back. The editor starts from a prepared list of blocks, and its changes are printed
 * beneath it as types and texts. The sheet and the prompt open from two rows, which then show the
 * number of strokes and the name.
 */
import { useState } from 'react'
import { newId } from '@/features/space/docs/new-id'
import { type Drawing, DrawingSheet } from '@/features/space/drawing/DrawingSheet'
import { NamePrompt } from '@/features/space/NamePrompt'
import type { Blocks, NoteBlock } from '@/features/space/note/blocks'
import { NOTE_STYLE } from '@/features/space/note/ink'
import { NoteBody } from '@/features/space/note-body/NoteBody'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Notes: the text, the drawing sheet and the prompt'

/**
 * A fresh id at each call tells apart blocks with the same type and text. Fields in more come last
 * and override the rest.
 */
const line = (type: NoteBlock['type'], text = '', more: Partial<NoteBlock> = {}): NoteBlock => ({
  id: newId(),
  type,
  text,
  ...more,
})

/**
 * 80 points laid out flat as x, y, x, y, which makes 160 numbers. x goes from 25 to 79 × 12 + 25 =
 * 973, and y swings around 125, never beyond 45 and 205.
 */
const wave = Array.from({ length: 80 }, (_, n) => [
  n * 12 + 25,
  125 + Math.round(80 * Math.sin(n / 6)),
]).flat()

/**
 * Built once as the module loads, so the ids stay the same from render to render. The bullet
 * interrupts the numbered lines, to show that counting starts again after it. The second drawing
 * has no strokes, the case of an empty sheet.
 */
const first: Blocks = [
  line('title', 'Everything a note can hold'),
  line('text', 'With **bold**, _italic_ and a [link](https://a.example)\nand a second line'),
  line('heading', 'To do'),
  line('check', 'done', { done: true }),
  line('check', 'not done'),
  line('number', 'one'),
  line('number', 'two'),
  line('bullet', 'a bullet'),
  line('number', 'one again'),
  line('drawing', '', { ratio: 4, strokes: [{ p: wave, c: 'ink', w: 12 }] }),
  line('drawing', '', { ratio: 4 }),
]

export default function Notes() {
  // Read only by the caption. The editor goes on receiving first, the same list at each render, so
  // its own changes do not come back to it as a prop.
  const [blocks, setBlocks] = useState(first)
  // One value for both dialogs, so they cannot be open together; null means neither.
  const [open, setOpen] = useState<'drawing' | 'prompt' | null>(null)
  // Undefined until the sheet hands back a drawing, which is why the row falls back to 0 strokes.
  const [drawing, draw] = useState<Drawing>()
  const [name, setName] = useState('')
  const nothing = () => {}
  return (
    <div className={css.column} style={NOTE_STYLE}>
      <ListGroup>
        <ListRow
          title="Draw"
          value={`${drawing?.strokes.length ?? 0} strokes`}
          onPress={() => setOpen('drawing')}
        />
        <ListRow title="Name" value={name} onPress={() => setOpen('prompt')} />
      </ListGroup>
      <NoteBody
        ref={null}
        blocks={first}
        onBlocks={setBlocks}
        onHold={nothing}
        onFormat={nothing}
        onPicture={nothing}
      />
      <Txt variant="caption" tone="faint">
        {blocks.map(({ type, text }) => `${type}: ${text}`).join(' | ')}
      </Txt>
      <DrawingSheet
        visible={open === 'drawing'}
        drawing={drawing}
        onDone={draw}
        onClose={() => setOpen(null)}
      />
      <NamePrompt
        visible={open === 'prompt'}
        title="A name"
        initial={name}
        onDone={setName}
        onClose={() => setOpen(null)}
      />
    </div>
  )
}
