/*
 * Lets staff search for conversations and act on each one found: rate it, block it from the feed,
 * freeze it or delete it. useSearch supplies the field, the rows and again, which every card gets.
 * A card sends each deed through its own useDeed and refreshes the search after the deed went
 * through, so what it shows comes from the rows and not from a local guess.
 */
import { useI18n } from '@/i18n/i18n'
import { useDeed } from './desk'
import { Peek } from './Peek'
import { Pill, Pills, StaffCard, StateMarks, Summary, titleOf, useQuestion } from './parts'
import css from './parts.module.css'
import { useSearch } from './search'
import { act, type Deed, type FoundPlace, read } from './staff'

/**
 * Kept outside the component, so the search gets the same function on every render.
 */
const find = (p_query: string) => read('mod_find_conversations', { p_query })

export function Channels() {
  const { mod } = useI18n().text
  const { field, rows, again } = useSearch(find, mod.findPlaceholder)
  return (
    <div className={css.column}>
      {field}
      {rows.map(place => (
        <PlaceCard key={place.id} place={place} again={again} />
      ))}
    </div>
  )
}

/**
 * again works in two steps: calling it gives a function, and calling that one does the refresh.
 */
type Props = { place: FoundPlace; again: () => () => Promise<void> }

function PlaceCard({ place, again }: Props) {
  const { text, fill } = useI18n()
  const { mod } = text
  const { deed, busy } = useDeed()
  const ask = useQuestion()
  const { id, kind, title, handle, adult, adult_locked: locked, feed_blocked: blocked, frozen } = place
  const isChannel = kind === 'channel'

  /** `mark`: which of the buttons. */
  const run = (mark: string, name: Deed, more: object = {}) => {
    // Taken at the press, before the deed starts. If act throws, the refresh below it is not
    // reached.
    const refresh = again()
    void deed(async () => {
      await act(name, { p_conversation: id, ...more })
      await refresh()
    }, mark)
  }
  // Several buttons send the same deed, so busy is matched against the mark and the spinner shows
  // on the pressed one alone. Rating also locks unless told otherwise; the unlock button passes
  // the present adult value with p_locked false, which leaves the rating and lifts the lock.
  const rate = (mark: string, p_adult: boolean, p_locked = true) => ({
    busy: busy === mark,
    onPress: () => run(mark, 'mod_set_rating', { p_adult, p_locked }),
  })
  // The question names the title, or else the handle, or else nothing; the deed runs from the
  // callback given to ask.
  const remove = () =>
    ask(fill(mod.deleteChatQuestion, { title: title || handle || '' }), mod.deleteChatCopy, () =>
      run('delete', 'mod_delete_conversation'),
    )
  return (
    <StaffCard name={titleOf(place)}>
      <Summary place={place} />
      <StateMarks place={place} />
      <Pills>
        <Pill danger label={mod.rateAdult} {...rate('adult', true)} />
        <Pill label={mod.rateClean} {...rate('clean', false)} />
        {locked && <Pill label={mod.rateUnlock} {...rate('unlock', adult, false)} />}
        {isChannel && (
          <Pill
            danger={!blocked}
            label={blocked ? mod.feedUnblock : mod.feedBlock}
            busy={busy === 'feed'}
            onPress={() => run('feed', 'mod_feed_block', { p_blocked: !blocked })}
          />
        )}
        <Pill danger label={mod.deleteChat} busy={busy === 'delete'} onPress={remove} />
        <Pill
          danger={!frozen}
          label={frozen ? mod.unfreeze : mod.freeze}
          busy={busy === 'freeze'}
          onPress={() => run('freeze', 'mod_freeze', { p_frozen: !frozen })}
        />
      </Pills>
      {isChannel && <Peek conversationId={id} />}
    </StaffCard>
  )
}
