/*
 * Lets staff search for people and ban, unban or wipe them. Each card sends its deeds through
 * useDeed and then refreshes the search, so the ban mark and the choice of buttons follow the
 * newly read row. Whether someone is banned also depends on the clock, not on the row alone.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { serverNow } from '@/lib/server-time'
import { useByClock } from '@/lib/today'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Txt } from '@/ui/kit/Txt'
import { useDeed } from './desk'
import { handleOf, joined, Mark, Pill, Pills, StaffCard, useQuestion } from './parts'
import css from './parts.module.css'
import { useSearch } from './search'
import { act, type Deed, type Person, read } from './staff'

/** A mark for the record, not a text for people. */
const REASON = 'пульт: Люди'

const find = (p_query: string) => read('mod_find_people', { p_query })

export function People() {
  const { mod } = useI18n().text
  const { field, rows, again } = useSearch(find, mod.peoplePlaceholder)
  return (
    <div className={css.column}>
      {field}
      {rows.map(person => (
        <PersonCard key={person.id} person={person} again={again} />
      ))}
    </div>
  )
}

/**
 * again is called once to get the refresh, and the refresh is called after the deed.
 */
type Props = { person: Person; again: () => () => Promise<void> }

function PersonCard({ person, again }: Props) {
  const { text, fill } = useI18n()
  const { mod } = text
  const { timeIn } = useFormat()
  const { deed, busy } = useDeed()
  const ask = useQuestion()
  const { id, velmo_id, created_at, messages, banned_until: until } = person
  // The handle stands in for an empty display name, on the card and in the questions alike.
  const name = person.display_name || handleOf(velmo_id)
  // The end of a ban is compared with the server's time, so a wrong clock on the device does not
  // decide it. A ban whose end has passed counts as none, even though the row still carries its
  // date.
  const banned = useByClock(() => (until && Date.parse(until) > serverNow() ? until : null)) !== null

  // The deed's name doubles as the busy mark. The first button stands for both mod_ban and
  // mod_unban and so checks for either. If act throws, the refresh is skipped.
  function run(name: Deed, more: object = {}) {
    const refresh = again()
    void deed(async () => {
      await act(name, { p_user: id, ...more })
      await refresh()
    }, name)
  }
  // The seven-day ban runs at once, while the deeds below first go through a question.
  const ban7 = () => run('mod_ban', { p_days: 7, p_reason: REASON })
  const unban = () => ask(mod.unban, name, () => run('mod_unban'))
  const banForever = () => ask(mod.banQuestion, name, () => run('mod_ban_forever', { p_reason: REASON }))
  // Offered in the card only when the person has messages.
  const wipe = () => ask(fill(mod.wipeQuestion, { name }), mod.wipeCopy, () => run('mod_wipe_user'))
  return (
    <StaffCard name={name}>
      <div className={css.names}>
        <Txt variant="bodyStrong" numberOfLines={1}>
          {name}
        </Txt>
        <Txt variant="caption" tone="muted">
          {joined(
            handleOf(velmo_id),
            timeIn(mod.peopleSince, { date: created_at }),
            fill(mod.peopleMessages, { count: messages }),
          )}
        </Txt>
      </div>
      {banned && (
        <div className={css.marks}>
          <Mark tint={TILE_COLOR.red}>{mod.peopleBanned}</Mark>
        </div>
      )}
      <Pills>
        <Pill
          danger={!banned}
          label={banned ? mod.unban : mod.ban7}
          busy={busy === 'mod_unban' || busy === 'mod_ban'}
          onPress={banned ? unban : ban7}
        />
        {!banned && (
          <Pill danger label={mod.banForever} busy={busy === 'mod_ban_forever'} onPress={banForever} />
        )}
        {messages > 0 && <Pill danger label={mod.wipeUser} busy={busy === 'mod_wipe_user'} onPress={wipe} />}
      </Pills>
    </StaffCard>
  )
}
