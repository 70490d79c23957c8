/*
 * Puts three kinds of screen on one page: a searchable list of 5,000 people, a settings screen
 * whose action fails, and a name form that opens as a page or a card. The parent holds the stage
 * of the list and which form is open. The list draws what its stage asks for and can set the stage
 * back to members through onStage. Settings and form keep their own state.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { pause } from '@/lib/timers'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { IconButton } from '@/ui/kit/IconButton'
import { ListField } from '@/ui/kit/ListField'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ListScreen } from '@/ui/kit/ListScreen'
import { avatarInset, TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { SearchField } from '@/ui/kit/SearchField'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './frames.module.css'
import panel from './panel.module.css'

export const title = 'Screens, lists and forms'

/**
 * Both failures must begin with "failed", since Members tests for that prefix to show the error.
 */
const stages = ['members', 'loading', 'empty', 'failed', 'failed again'] as const
type Stage = (typeof stages)[number]

const people = Array.from({ length: 5000 }, (_, n) => ({ id: `${n + 1}`, name: `Person ${n + 1}` }))
const offline = new Error('Failed to fetch')

function Members({ stage, onStage }: { stage: Stage; onStage: (next: Stage) => void }) {
  const [query, setQuery] = useState('')
  // Rows take three forms: the found people when known, an empty array for "empty", and null for
  // "loading" and "failed", where nothing has come yet. "failed again" has rows and an error
  // together, as when a reload fails over a list that is already there.
  const known = stage === 'members' || stage === 'failed again'
  // people is fixed at module level, so query is the only dependency. Case and outer spaces don't
  // count: " PERSON 12 " finds Person 12 and Person 120, but not Person 512. An empty query finds
  // everybody.
  const found = useMemo(
    () => people.filter(({ name }) => name.toLowerCase().includes(query.trim().toLowerCase())),
    [query],
  )
  // A change of stage doesn't remount this component, so a query typed earlier lives on while the
  // search field is hidden, and in the empty stage it still decides between the two titles. The 40
  // given to avatarInset is the avatar's size and should change along with it.
  return (
    <ListScreen
      title="Members"
      narrow
      rows={known ? found : stage === 'empty' ? [] : null}
      error={stage.startsWith('failed') ? offline : null}
      onRetry={() => onStage('members')}
      inset={avatarInset(40)}
      head={known && <SearchField value={query} onChangeText={setQuery} placeholder="Search by name" />}
      empty={<EmptyState icon="people-outline" title={query ? 'No one found' : 'Nobody yet'} />}
      right={<IconButton icon="person-add" tone="ghost" accessibilityLabel="Add" onPress={() => {}} />}
    >
      {({ id, name }) => (
        <ListRow
          left={
            <ListAvatar size={40}>
              <Avatar label={name[0]!} color={TILE_COLOR.teal} size={40} />
            </ListAvatar>
          }
          title={name}
          subtitle={`@person${id}`}
          onPress={() => {}}
        />
      )}
    </ListScreen>
  )
}

/**
 * One state serves all four switches, so they flip together. The failing rows share one attempt
 * too, and the header passed as the mark lets just the pressed row show as loading.
 */
function Settings() {
  const [on, setOn] = useState(true)
  const { attempt, busy } = useAttempt()
  // The error is thrown on purpose after a second and left for attempt to handle.
  const refuse = async () => {
    await pause(1000)
    throw new Error('The server is full')
  }
  return (
    <Screen title="Settings" onClose={() => {}} foot={<PrimaryButton label="Done" onPress={() => {}} />}>
      {['Notifications', 'Privacy', 'Looks', 'Storage'].map(header => (
        <ListGroup key={header} header={header} footer="What this group does.">
          <ListRow title="A switch" toggle={{ value: on, onChange: setOn }} />
          <ListRow
            title="Try what fails"
            loading={busy === header}
            onPress={() => void attempt(refuse, { mark: header })}
          />
        </ListGroup>
      ))}
    </Screen>
  )
}

/**
 * Any text counts as a change, but only text that isn't blank can be saved: two spaces make
 * changed true and canSave false.
 */
function Editor() {
  const [name, setName] = useState('')
  // A refusal is told by rejecting, after 0.8 seconds. The match is exact, so "taken" fails while
  // "Taken" goes through.
  const save = async () => {
    await pause(800)
    if (name === 'taken') throw new Error('This name is taken')
  }
  return (
    <SheetForm title="Name" canSave={name.trim() !== ''} changed={name !== ''} onSave={save}>
      <ListGroup footer="“taken” is refused">
        <ListField autoFocus value={name} onChangeText={setName} placeholder="Name" />
      </ListGroup>
    </SheetForm>
  )
}

const Frame = ({ children }: { children: ReactNode }) => <div className={css.frame}>{children}</div>

export default function Frames() {
  const [stage, setStage] = useState<Stage>('members')
  const [open, setOpen] = useState<'page' | 'card' | null>(null)
  return (
    <div className={panel.column}>
      <ListGroup header="Forms">
        <ListRow title="A page" onPress={() => setOpen('page')} />
        <ListRow title="A card" onPress={() => setOpen('card')} />
      </ListGroup>
      <div className={panel.row}>
        {stages.map(each => (
          <button key={each} type="button" aria-pressed={each === stage} onClick={() => setStage(each)}>
            {each}
          </button>
        ))}
      </div>
      <Frame>
        <Members stage={stage} onStage={setStage} />
      </Frame>
      <Frame>
        <Settings />
      </Frame>
      <FormSheet visible={open !== null} card={open === 'card'} onClose={() => setOpen(null)}>
        <Editor />
      </FormSheet>
    </div>
  )
}
