/*
 * Draws the step that an import flow is at, and sends what the person presses back to the flow
 * through `on`. The step is a union told apart by `at`: `Step` picks one view for it and hands
 * over the fields of that case. The views hold nothing of the import themselves, so what changes
 * on the page comes from a new step. `StepView` wraps them and looks after scroll position and
 * focus when one view takes the place of another.
 */
import { type CSSProperties, use, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { canPickFolder } from '@/lib/chat-import/pick'
import { Card } from '@/ui/kit/Blocks'
import type { IconName } from '@/ui/kit/glyphs'
import { ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { ROW_PAD, TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { ScrollerContext } from '@/ui/kit/ScrollColumn'
import { Spinner } from '@/ui/kit/Spinner'
import { Tile } from '@/ui/kit/Tile'
import { Txt } from '@/ui/kit/Txt'
import css from './chat-import.module.css'
import type { ImportFlow, ImportStep } from './import-flow'
import { Preview } from './Preview'

/**
 * The flow's `enter` is left out, as opening and closing a flow is not up to these views. None of
 * these functions reads `this`, so they can be handed on bare, as in `onMe={on.setMe}`.
 */
export type On = Pick<ImportFlow, 'pick' | 'choose' | 'setMe' | 'start' | 'resume' | 'cancel' | 'another'>

type Props = { step: ImportStep /** Of the chat. */; title: string; on: On; onOpenChat: () => void }

/** What a person sees of an import, from the file to the last message. */
export function StepView(props: Props) {
  // Has a `tabIndex` of -1, so code can focus it while the Tab key passes it by.
  const box = useRef<HTMLDivElement>(null)
  const scroller = use(ScrollerContext)
  const { at } = props.step
  // The kind of step that was last on the page. It starts as the first one, so mounting neither
  // scrolls nor moves the focus.
  const shown = useRef(at)
  // A layout effect runs before the browser paints, so the new view is not seen at the old scroll
  // position first.
  useLayoutEffect(() => {
    // Compares the kind and not the step object: progress from 10 to 20 of 500 is a new object but
    // still 'running', and must not throw the person back to the top. It also stops a run that
    // only a changed `scroller` has caused.
    if (shown.current === at) return
    shown.current = at
    scroller?.current?.scrollTo(0, 0)
    // What was pressed is gone, and the keyboard would begin at the top of the page.
    if (document.activeElement === document.body) box.current?.focus({ preventScroll: true })
  }, [at, scroller])
  return (
    <div ref={box} className={css.steps} tabIndex={-1}>
      <Step {...props} />
    </div>
  )
}

/**
 * The switch narrows the union, so spreading `step` gives a view the fields of its own case, such
 * as `done` and `total` for 'running'.
 */
function Step({ step, title, on, onOpenChat }: Props) {
  switch (step.at) {
    case 'pick':
      return <Pick title={title} on={on} />
    case 'reading':
      return <Reading />
    // The flow answers `choose` with 'reading' and then a preview, so this list is left as soon as
    // a chat is pressed.
    case 'choose':
      return <Choose chats={step.chats} onChoose={on.choose} />
    case 'preview':
      return <Preview {...step} onMe={on.setMe} onStart={on.start} />
    case 'running':
      return <Running {...step} onCancel={on.cancel} />
    case 'done':
      return <Done {...step} on={on} onOpenChat={onOpenChat} />
    case 'error':
      return <Failure {...step} on={on} />
  }
}

/**
 * The flow's `pick` takes true for a folder and false for a file. Its promise can be dropped with
 * `void`, because the flow catches failures itself and turns them into the 'error' step. If
 * nothing is picked, the step stays as it is and this view remains. The folder row appears only
 * where `canPickFolder` holds.
 */
function Pick({ title, on }: { title: string; on: On }) {
  const { text, fill } = useI18n()
  const { chatImport } = text
  return (
    <>
      <Txt className={css.lead} tone="muted">
        {fill(chatImport.intro, { title })}
      </Txt>
      <HowTo
        icon="logo-whatsapp"
        tint={TILE_COLOR.green}
        title={chatImport.whatsappTitle}
        steps={chatImport.whatsappSteps}
      />
      <HowTo
        icon="paper-plane"
        tint={TILE_COLOR.cyan}
        title={chatImport.telegramTitle}
        steps={chatImport.telegramSteps}
      />
      <ListGroup>
        <ListRow
          icon="document-attach"
          tint={TILE_COLOR.blue}
          title={chatImport.chooseFile}
          titleLines={0}
          onPress={() => void on.pick(false)}
        />
        {canPickFolder && (
          <ListRow
            icon="folder-open"
            tint={TILE_COLOR.cyan}
            title={chatImport.chooseFolder}
            titleLines={0}
            onPress={() => void on.pick(true)}
          />
        )}
      </ListGroup>
    </>
  )
}

/**
 * `steps` is one text for the whole how-to, not a list of steps.
 */
type HowToProps = { icon: IconName; tint: string; title: string; steps: string }

const HowTo = ({ icon, tint, title, steps }: HowToProps) => (
  <Card>
    <h2 className={css.how}>
      <Tile icon={icon} tint={tint} />
      {title}
    </h2>
    <Txt className={css.lines} tone="muted">
      {steps}
    </Txt>
  </Card>
)

/**
 * Stands for two waits: the opening of the picked export, and the reading of one chat chosen from
 * several. The role `status` lets a screen reader announce it without moving the focus.
 */
function Reading() {
  const { reading } = useI18n().text.chatImport
  return (
    <div className={css.waiting} role="status">
      <Spinner size={28} />
      <Txt tone="muted">{reading}</Txt>
    </div>
  )
}

type ChooseProps = { chats: { name: string; count: number }[]; onChoose: (place: number) => void }

/**
 * Answers with the position of a chat and not with its name, since names may be empty and could
 * occur twice. The position travels as the row's id: the second chat has the id '1', and pressing
 * it calls `onChoose(1)`. The list must therefore stay in the order in which the flow gave it.
 */
function Choose({ chats, onChoose }: ChooseProps) {
  const { text, fill } = useI18n()
  const { chatImport } = text
  return (
    <div className={css.list}>
      <ListHeader>{chatImport.chooseChat}</ListHeader>
      <LongGroup rows={chats.map((chat, place) => ({ ...chat, id: `${place}` }))} inset={ROW_PAD}>
        {({ id, name, count }) => (
          <ListRow
            title={name || chatImport.noName}
            value={fill(chatImport.chatMessages, { count })}
            onPress={() => onChoose(Number(id))}
          />
        )}
      </LongGroup>
    </div>
  )
}

/**
 * Taken from the step union, so a field that changes in the flow shows up here as a type error.
 */
type RunningProps = Extract<ImportStep, { at: 'running' }> & { onCancel: () => void }

/**
 * After a press on cancel the view stays until the call on its way has ended. Meanwhile
 * `isStopping` puts the button into its loading state.
 */
function Running({ done, total, isStopping, onCancel }: RunningProps) {
  const { text, fill } = useI18n()
  const { chatImport } = text
  // A total of 0 counts as 0 percent, where the division would give NaN. Rounding turns 45 of 120
  // (37.5) into 38, and 199 of 200 into 100, so a full bar does not yet mean that the run is over;
  // the 'done' step does.
  const percent = total ? Math.round((100 * done) / total) : 0
  // Serves as the visible line and as `aria-valuetext`, so a screen reader hears the counts in
  // place of a bare percentage.
  const said = fill(chatImport.running, { done, total })
  return (
    <>
      <Card>
        <Txt className={css.count}>{said}</Txt>
        <div
          className={css.track}
          data-contrast="share"
          role="progressbar"
          aria-label={chatImport.title}
          aria-valuenow={percent}
          aria-valuetext={said}
        >
          <div className={css.bar} style={{ '--done': `${percent}%` } as CSSProperties} />
        </div>
      </Card>
      <PrimaryButton tone="danger" label={chatImport.cancel} loading={isStopping} onPress={onCancel} />
    </>
  )
}

type DoneProps = Extract<ImportStep, { at: 'done' }> & { on: On; onOpenChat: () => void }

/**
 * Covers a run that came to its end and one that was stopped; `stopped` swaps icon, header and
 * footer. Going on is offered after a stop, and also after a full run that left photos behind.
 * That passes the same rows through the import again, and those already in the chat are passed
 * over.
 */
function Done({ progress, stopped, on, onOpenChat }: DoneProps) {
  const { text, fill } = useI18n()
  const { chatImport } = text
  // `serverFull` only changes the words about the photos that are left, not whether the row is
  // there.
  const { inserted, existed, photos, photosLeft, serverFull } = progress
  return (
    <>
      <ListGroup
        header={stopped ? undefined : chatImport.doneTitle}
        footer={stopped ? chatImport.cancelled : undefined}
      >
        <ListRow
          icon={stopped ? 'pause-circle' : 'checkmark-circle'}
          tint={stopped ? TILE_COLOR.orange : TILE_COLOR.green}
          title={fill(chatImport.doneCopy, { inserted, existed })}
          titleLines={2}
        />
        {photos > 0 && (
          <ListRow
            icon="image"
            tint={TILE_COLOR.blue}
            title={fill(chatImport.donePhotos, { count: photos })}
          />
        )}
        {photosLeft > 0 && (
          <ListRow
            icon="time"
            tint={TILE_COLOR.orange}
            title={fill(serverFull ? chatImport.photosLeftServer : chatImport.photosLeft, {
              count: photosLeft,
            })}
            titleLines={0}
          />
        )}
      </ListGroup>
      <ListGroup>
        <ListRow icon="chatbubble" tint={TILE_COLOR.green} title={chatImport.openChat} onPress={onOpenChat} />
        {(stopped || photosLeft > 0) && <Again onPress={on.resume} />}
        <Another onPress={on.another} />
      </ListGroup>
    </>
  )
}

/**
 * `canResume` is true only if the run had rows planned when it failed. An export that could not be
 * read has nothing to repeat, so just the way back to picking a file is left.
 */
function Failure({ message, canResume, on }: Extract<ImportStep, { at: 'error' }> & { on: On }) {
  const { chatImport } = useI18n().text
  return (
    <>
      <ListGroup header={chatImport.failed}>
        <ListRow icon="alert-circle" tint={TILE_COLOR.red} title={message} titleLines={0} />
      </ListGroup>
      <ListGroup>
        {canResume && <Again onPress={on.resume} />}
        <Another onPress={on.another} />
      </ListGroup>
    </>
  )
}

/**
 * A component and not a plain function call, because it uses the `useI18n` hook while its callers
 * show it conditionally.
 */
const Again = ({ onPress }: { onPress: () => void }) => (
  <ListRow
    icon="refresh"
    tint={TILE_COLOR.blue}
    title={useI18n().text.chatImport.again}
    chevron={false}
    onPress={onPress}
  />
)

/**
 * Leads to the flow's `another`, which closes the reader and returns to the 'pick' step.
 */
const Another = ({ onPress }: { onPress: () => void }) => (
  <ListRow
    icon="document-attach"
    tint={TILE_COLOR.gray}
    title={useI18n().text.chatImport.another}
    onPress={onPress}
  />
)
