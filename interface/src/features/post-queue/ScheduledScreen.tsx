/*
 * Shows the current user's messages waiting in one chat, and lets them be sent now, moved to
 * another time or removed. The route passes the membership gate first, then the list is followed
 * through `messages`, which asks the backend and asks again when news concerns this chat. A timer
 * reads it once more around the time the first pending message is due. Every change runs through
 * `act`, which marks that message busy and reloads afterwards, so rows are never edited locally.
 * Moving takes two steps: a row puts its message in `moved`, which opens the shared time picker,
 * and the picked time is then sent for that message.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { ScheduledMessage } from '@/lib/messenger/areas/scheduled'
import { ownNews } from '@/lib/messenger/news'
import { summaryRefreshDelay } from '@/lib/messenger/send-later'
import { serverNow } from '@/lib/server-time'
import { plainText } from '@/lib/text/rich'
import { later } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { useWhenLabel } from '@/ui/composer/useWhenLabel'
import { WhenPicker } from '@/ui/composer/WhenPicker'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Icon } from '@/ui/kit/Icon'
import { ListFooter } from '@/ui/kit/ListGroup'
import { ListScreen } from '@/ui/kit/ListScreen'
import { Txt } from '@/ui/kit/Txt'
import { useActing } from './acting'
import { Waiting } from './Waiting'
import css from './waiting.module.css'

const messages = createFollowed<ScheduledMessage[]>({
  ask: async (api, id) => (await api.listScheduledMessages(id)) ?? [],
  // News that names no chat counts for this one too, since `chat ?? id` then equals `id`; news of
  // another chat is ignored.
  listen: (_, id, changed) => [ownNews.on(chat => (chat ?? id) === id && changed())],
  rests: true,
})

/** The route `scheduled/[id]`: my messages that wait in a chat to be sent. */
export function ScheduledScreen() {
  const id = textOf(useParams().id)
  const { scheduled } = useI18n().text
  return (
    <ConversationGate id={id} need="member" title={scheduled.title}>
      <Scheduled key={id} id={id} />
    </ConversationGate>
  )
}

/** Reads anew once the first of them must have gone out. */
function useNextDue(list: readonly ScheduledMessage[] | null, reload: () => void) {
  // Failed messages are skipped, as no sending is expected of them. `find` takes the first pending
  // one in list order, so the timer relies on the list coming with the soonest first. Null while
  // nothing is loaded or nothing is pending.
  const next = list?.find(({ status }) => status === 'pending')?.sendAt ?? null
  // Lets the timer call the newest `reload` without making it a dependency, which would restart
  // the wait whenever a render passes another function.
  const look = useEffectEvent(reload)
  useEffect(() => {
    // Each `wait` puts its own cancel function here, so the cleanup stops whichever timer is the
    // current one, not just the first.
    let stop = () => {}
    const wait = () => {
      const delay = summaryRefreshDelay(next, serverNow())
      if (delay === null) return
      stop = later(delay, () => {
        look()
        // The timer can fire before the message is due, so the wait goes on as long as `sendAt`
        // lies ahead on the server's clock. After that the chain ends, and a reload that brings
        // another `next` starts the effect afresh.
        if (Date.parse(next!) > serverNow()) wait()
      })
    }
    wait()
    return () => stop()
  }, [next])
}

/**
 * Mounted with the chat's id as key, so a picker left open for a message of one chat can't carry
 * over to the next chat.
 */
function Scheduled({ id }: { id: string }) {
  const api = useMessenger()
  const { scheduled } = useI18n().text
  const { value, error, reload } = useFollowed(messages, id)
  const { act, isBusy } = useActing(scheduled.failed, reload)
  // The message whose time is being picked; null keeps the picker closed.
  const [moved, move] = useState<ScheduledMessage | null>(null)
  useNextDue(value, reload)
  return (
    <>
      <ListScreen
        title={scheduled.title}
        rows={value}
        error={error}
        onRetry={reload}
        inset={0}
        empty={<EmptyState icon="time-outline" title={scheduled.empty} copy={scheduled.emptyCopy} />}
        tail={<ListFooter>{scheduled.note}</ListFooter>}
      >
        {message => (
          <Message message={message} busy={isBusy(message.id)} act={act} onMove={() => move(message)} />
        )}
      </ListScreen>
      <WhenPicker
        visible={moved !== null}
        title={scheduled.pickTime}
        initial={moved?.status === 'pending' ? moved.sendAt : undefined}
        onPick={at => {
          // Closing first is fine: `moved` in this closure is still the message from the render
          // that showed the picker, so the next line has its id.
          move(null)
          if (moved) void act(moved.id, () => api.manageScheduledMessage(moved.id, 'move', at))
        }}
        onClose={() => move(null)}
      />
    </>
  )
}

type Props = {
  message: ScheduledMessage
  busy: boolean
  /**
   * The row doesn't wait for the result; it learns of progress through `busy` and of the outcome
   * through the reloaded list.
   */
  act: (id: string, work: () => Promise<unknown>) => void
  onMove: () => void
}

function Message({ message, busy, act, onMove }: Props) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { scheduled } = text
  const whenLabel = useWhenLabel()
  const { id, body, replyToId, replyQuote } = message
  const failed = message.status === 'failed'
  // Undefined for an unknown error code as well as for none, and the row then falls back to
  // `whyOther`. For example `files_gone` gives `whyFiles`.
  const why = { no_right: scheduled.whyNoRight, files_gone: scheduled.whyFiles }[message.error ?? '']

  return (
    <Waiting
      body={body}
      photos={message.photos}
      busy={busy}
      head={
        <div>
          <span className={`${css.when} ${failed ? css.failed : ''}`}>
            <Icon name={failed ? 'alert-circle' : 'time-outline'} size={16} />
            {failed ? scheduled.notSent : fill(scheduled.at, { when: whenLabel(message.sendAt) })}
          </span>
          {failed && (
            <Txt variant="callout" tone="muted">
              {why ?? scheduled.whyOther}
            </Txt>
          )}
          {replyToId && (
            <div className={css.quote}>
              <Txt variant="calloutStrong">{scheduled.reply}</Txt>
              {replyQuote && (
                <Txt variant="callout" numberOfLines={2}>
                  “{plainText(replyQuote)}”
                </Txt>
              )}
            </div>
          )}
        </div>
      }
      actions={[
        { label: scheduled.sendNow, onPress: () => act(id, () => api.manageScheduledMessage(id, 'now')) },
        { label: scheduled.move, onPress: onMove },
        {
          label: scheduled.remove,
          ask: { title: scheduled.removeAsk, copy: scheduled.removeCopy },
          // Runs only after a yes, because `Waiting` puts the question in `ask` before it calls
          // `onPress`.
          onPress: () => act(id, () => api.manageScheduledMessage(id, 'cancel')),
        },
      ]}
    />
  )
}
