/*
 * Lists the conversations with removals over the last 30 days, with counts of bans and kicks, open
 * reports and the last reason. The tab reads once when it opens and passes each row to a card,
 * which draws from the row alone. Since switching tabs unmounts it, coming back reads the list
 * again.
 */
import { useEffect, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { EmptyState } from '@/ui/kit/EmptyState'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useDeed } from './desk'
import { Peek } from './Peek'
import { Mark, StaffCard, StateMarks, Summary, titleOf } from './parts'
import css from './parts.module.css'
import { type Removals, read } from './staff'

export function RemovalsTab() {
  const { mod } = useI18n().text
  // Undefined until the first answer, which keeps the loading view apart from an empty list.
  const [rows, setRows] = useState<readonly Removals[]>()
  const { deed } = useDeed()
  // When deed resolves to a falsy value, the rows become an empty array; otherwise the loading
  // view would stay for good.
  useEffect(() => {
    const load = async () => setRows(await read('mod_removals', { p_days: 30 }))
    void deed(load).then(well => well || setRows([]))
  }, [deed])

  if (!rows) return <Loading />
  return (
    <div className={css.column}>
      <Txt variant="callout" tone="muted">
        {mod.removalsCopy}
      </Txt>
      {!rows.length && <EmptyState icon="people-outline" title={mod.removalsEmpty} />}
      {rows.map(row => (
        <RemovalsCard key={row.conversation_id} row={row} />
      ))}
    </div>
  )
}

function RemovalsCard({ row }: { row: Removals }) {
  const { text, fill } = useI18n()
  const { mod } = text
  const { listTime } = useFormat()
  // Posts can be peeked at for a channel, after a removal by staff, or with at least one open
  // report. A group with neither of the last two gets no such button, however many bans it has.
  const { conversation_id, kind, staff_removed, bans, kicks, open_reports, last_at, last_reason } = row
  return (
    <StaffCard name={titleOf(row)}>
      <Summary place={row} />
      <div className={css.marks}>
        {staff_removed && <Mark tint={TILE_COLOR.red}>{mod.staffRemoved}</Mark>}
        <Mark tint={TILE_COLOR.orange}>{fill(mod.removalsCount, { bans, kicks })}</Mark>
        {open_reports > 0 && (
          <Mark tint={TILE_COLOR.purple}>{fill(mod.reportsCount, { count: open_reports })}</Mark>
        )}
        <Txt variant="caption" tone="muted">
          {listTime(last_at)}
        </Txt>
      </div>
      {last_reason && <Txt variant="callout">{fill(mod.lastReason, { reason: last_reason })}</Txt>}
      <StateMarks place={{ ...row, adult_locked: false }} />
      {(kind === 'channel' || staff_removed || open_reports > 0) && <Peek conversationId={conversation_id} />}
    </StaffCard>
  )
}
