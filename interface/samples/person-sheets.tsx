/*
 * Opens one of three sheets about the same sample person from a list of rows. A single state names
 * the open sheet, so two can't be open at once, and closing any of them sets it back to null.
 */
import { useState } from 'react'
import { NoteSheet, RenameSheet, ReportSheet } from '@/features/person-sheets/entry'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import panel from './panel.module.css'

export const title = 'A note, a name and a report'

export default function PersonSheets() {
  const [open, setOpen] = useState<'note' | 'name' | 'report' | null>(null)
  // Spread into the first two sheets; the report takes only onClose from it, since its ids come
  // inside `reported`.
  const sheet = { personId: 'sample', onClose: () => setOpen(null) }
  return (
    <div className={panel.column}>
      <ListGroup>
        <ListRow title="Note" onPress={() => setOpen('note')} />
        <ListRow title="Name" onPress={() => setOpen('name')} />
        <ListRow title="Report" onPress={() => setOpen('report')} />
      </ListGroup>
      <NoteSheet {...sheet} name="Ann Lee" visible={open === 'note'} />
      <RenameSheet {...sheet} original="Ann Lee" visible={open === 'name'} />
      <ReportSheet
        reported={open === 'report' ? { personId: 'sample', conversationId: 'sample' } : null}
        onClose={sheet.onClose}
      />
    </div>
  )
}
