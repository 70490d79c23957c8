/*
 * Lines up the notices and bars that appear between or below messages, and opens a calendar from
 * one of the day separators. The service notices are each drawn from three variants of one
 * message: the default, mine, and without a sender name. Waving and the calendar have their own
 * state here, and nothing is sent.
 */
import { useState } from 'react'
import { SavedTabs } from '@/features/chat-bars/SavedTabs'
import { dayKeyOf } from '@/lib/calendar'
import type { MessageView } from '@/lib/messenger/records/message'
import { LOCK_OFF_BODY, LOCK_ON_BODY, SCREENSHOT_BODY } from '@/lib/messenger/service-notices'
import { pause } from '@/lib/timers'
import { ClosedBar } from '@/ui/chat/ClosedBar'
import { JumpToDate } from '@/ui/chat/JumpToDate'
import { DaySeparator, JoinNotice, SayHiBar, ServiceNotice, UnreadDivider } from '@/ui/chat/notices'
import { messageOf } from './parts/messages'

export const title = 'What stands between messages, and the calendar behind a day'

/**
 * The body also serves as the id. part is spread last so that it can override anything, including
 * setting senderName to undefined to take the sender's name away.
 */
const said = (body: string, part: Partial<MessageView> = {}) =>
  messageOf(body, { body, system: true, ...part })
const DAY = 86_400_000

export default function Notices() {
  const [open, setOpen] = useState(false)
  const [busy, setBusy] = useState<Date | null>(null)
  // Shared by the second JoinNotice and the SayHiBar: waving from either, or hiding the bar, marks
  // that notice as waved. The first JoinNotice ignores it.
  const [waved, setWaved] = useState(false)
  const wave = () => setWaved(true)
  // The day stays busy for a second before the calendar closes, which leaves the waiting state in
  // view.
  const pick = async (day: Date) => {
    setBusy(day)
    await pause(1000)
    setBusy(null)
    setOpen(false)
  }
  // Of the marked days, 0, 1 and 4 days ago fall within the calendar's range, while 45 days ago
  // lies before the earliest day, 40 days back.
  return (
    <div style={{ maxWidth: 560 }}>
      <DaySeparator label="Yesterday" />
      <DaySeparator label="12 March" hint="Jump to date" onPress={() => setOpen(true)} />
      <UnreadDivider label="Unread" />
      {[SCREENSHOT_BODY, LOCK_ON_BODY, LOCK_OFF_BODY].map(body => (
        <div key={body}>
          <ServiceNotice message={said(body)} />
          <ServiceNotice message={said(body, { mine: true })} />
          <ServiceNotice message={said(body, { senderName: undefined })} />
        </div>
      ))}
      <JoinNotice message={said('joined', { mine: true })} waved={false} canWave={false} onWave={wave} />
      <JoinNotice message={said('joined')} waved={waved} canWave onWave={wave} />
      <SayHiBar edge={12} onWave={wave} onHide={wave} />
      <SavedTabs />
      <ClosedBar icon="megaphone-outline" words="Read only — the author posts here" pad={12} edge={12} />
      <ClosedBar icon="lock-closed-outline" words="You can’t post here" pad={12} edge={12} />
      <JumpToDate
        visible={open}
        initial={new Date()}
        earliest={new Date(Date.now() - 40 * DAY)}
        marked={new Set([0, 1, 4, 45].map(days => dayKeyOf(new Date(Date.now() - days * DAY))))}
        busy={busy}
        onPick={pick}
        onClose={() => setOpen(false)}
      />
    </div>
  )
}
