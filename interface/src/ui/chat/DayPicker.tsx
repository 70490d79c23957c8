/*
 * Lets one pick a day and takes the chat to the first message from that day on. Opening it asks
 * once for the oldest message, which bounds the calendar, and marks the days of messages already
 * loaded. A pick sets `busy`, which starts the lookup in an effect; the answer closes the calendar
 * and then moves the chat or shows a toast.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { dayKeyOf, dayStartIso } from '@/lib/calendar'
import type { MessagePosition } from '@/lib/messenger/areas/messages'
import { serverNow } from '@/lib/server-time'
import { whenAnswered } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { useBody } from './chat-body'
import { JumpToDate } from './JumpToDate'

type Props = {
  /** A time of the day it was opened from; null while it is closed. */
  from: string | null
  onClose: () => void
}

/** The calendar of a chat's history. */
export function DayPicker({ from, onClose }: Props) {
  const api = useMessenger()
  const { chat } = useI18n().text
  const body = useBody()
  const { id, topicId } = body
  // Undefined until an answer came, null when there is no message at all. The difference keeps an
  // empty chat from being asked about at each opening.
  const [earliest, setEarliest] = useState<Date | null>()
  const [busy, setBusy] = useState<Date | null>(null)
  // While it fades, it shows what it showed.
  const [shown, setShown] = useState(from)
  // Set while rendering; the comparison stops it from looping, and a null `from` leaves the last
  // day in place.
  if (from && from !== shown) setShown(from)

  const open = from !== null
  // Null while closed, which leaves `marked` an empty set.
  const messages = body.use(({ session }) => (open ? session.messages : null))
  const marked = useMemo(
    () => new Set(messages?.map(({ createdAt }) => dayKeyOf(new Date(createdAt)))),
    [messages],
  )

  const findEarliest = useEffectEvent(async () => {
    if (earliest !== undefined) return
    try {
      // Asking from the start of 1970 yields the oldest message, within the topic if there is one.
      const first = await api.firstMessageFrom(id, new Date(0).toISOString(), topicId)
      setEarliest(first && new Date(first.createdAt))
    } catch {
      // The next opening asks again.
    }
  })
  useEffect(() => {
    if (open) void findEarliest()
  }, [open])

  // Clearing `busy` ends the lookup's effect, and its cleanup drops an answer still on the way.
  const close = () => {
    setBusy(null)
    onClose()
  }
  // The message found may be of a later day: picking 3 May when the next message is from 5 May
  // shows the toast and still goes to 5 May. With nothing found there is just the toast.
  const jump = useEffectEvent((day: Date, found: MessagePosition | null) => {
    close()
    if (!found || dayKeyOf(new Date(found.createdAt)) !== dayKeyOf(day))
      showToast({ text: chat.jumpNoneThatDay })
    if (found) body.showMessage(found.id)
  })
  const fail = useEffectEvent(() => {
    close()
    showToast({ text: chat.jumpFailed })
  })
  // Whoever closes the calendar meanwhile stays where they are.
  useEffect(() => {
    if (!busy) return
    const found = api.firstMessageFrom(id, dayStartIso(busy), topicId)
    return whenAnswered(found, message => jump(busy, message), fail)
  }, [busy, api, id, topicId])

  return (
    <JumpToDate
      visible={open}
      initial={new Date(shown ?? serverNow())}
      earliest={earliest ?? null}
      marked={marked}
      busy={busy}
      onPick={setBusy}
      onClose={close}
    />
  )
}
