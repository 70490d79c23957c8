/*
 * Shows the messages in a list whose rows and offsets count from the newest end, and places it
 * once at the focused message or the unread divider. Scrolling feeds two things: the note that
 * reading has begun, which stops later placing, and the button back to the newest. Reaching either
 * end asks the session for more. The list reaches under header and foot by negative margins and
 * gets the same amounts back as `room`. Pressing a day in a row opens the calendar.
 */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { worksWithoutFinger } from '@/lib/last-press'
import type { HistoryRow } from '@/lib/messenger/history-rows'
import { useStore } from '@/lib/store'
import { Badge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './Chat.module.css'
import type { ChatBody } from './chat-body'
import { keyOfRow, type OwnBody } from './create-body'
import { DayPicker } from './DayPicker'
import { MessageList } from './MessageList'
import { Row } from './MessageRow'
import measures from './metrics.module.css'

/** With so many rows below the unread divider or fewer, all of them are in view at the newest end. */
const UNREAD_JUMP_ROWS = { chat: 12, channel: 1 }
/**
 * The offset from the newest end beyond which the button back to it appears.
 */
const TO_LATEST_AFTER = 600
/** Whoever has scrolled this far reads already. */
const READS_AFTER = 48

/** Takes the list to where reading goes on: to the message one came for, or to the first unread one. */
function usePlaceToRead(body: OwnBody) {
  const rows = body.use(now => now.rows)
  const focus = body.use(now => now.focus)
  const isChannel = body.use(now => now.conversation?.kind === 'channel')
  // The focus already shown, so new rows don't pull the reader back to it.
  const handled = useRef<string | null>(null)
  const { placed } = body
  useLayoutEffect(() => {
    // A focus whose row isn't loaded yet stays unhandled and is tried again when rows change. A
    // null focus is noted too, so the same message can be asked for again afterwards.
    if (focus !== handled.current && (!focus || rows.some(({ id }) => id === focus))) {
      handled.current = focus
      if (focus) body.showMessage(focus)
    }
    // Set even before the focused row is there, or the unread divider would take the list
    // elsewhere meanwhile.
    if (focus) placed.current = true
    // Rows run from newest to oldest, so this index is also the number of rows below the divider.
    const below = rows.findIndex(({ kind }) => kind === 'unread')
    if (placed.current || below < 0) return
    placed.current = true
    const divider = rows[below]!
    // In a chat, a divider at index 12 stays where it is and one at 13 is jumped to; in a channel
    // the jump starts at 2. Either way the placing counts as done.
    if (below > UNREAD_JUMP_ROWS[isChannel ? 'channel' : 'chat'])
      body.list.current?.toRow(keyOfRow(divider), 1)
  }, [body, rows, focus, isChannel, placed])
  return useCallback(
    (offset: number) => {
      if (offset > READS_AFTER) placed.current = true
    },
    [placed],
  )
}

/** The messages of the chat. */
export function History({ body }: { body: OwnBody }) {
  const { space, guarded, picked, rows } = body.use(({ space, guarded, picked, rows }) => ({
    space,
    guarded,
    picked,
    rows,
  }))
  const isChannel = body.use(now => now.conversation?.kind === 'channel')
  // Loading counts as well, so the spinner stays even if `hasOlder` is false meanwhile.
  const hasMore = body.use(({ session }) => session.hasOlder || session.loadingOlder)
  const hasNewer = body.use(({ session }) => session.hasNewer)
  const swiping = useStore(body.swiping)
  const [day, setDay] = useState<string | null>(null)
  const [isFar, setFar] = useState(false)
  const noteOffset = usePlaceToRead(body)
  const room = useMemo(() => ({ top: space.top, bottom: space.bottom }), [space])

  // Under an open menu nothing moves.
  const frozen = useRef(rows)
  // While a row is picked the ref keeps the earlier rows; the first render after it is let go
  // catches up.
  if (!picked) frozen.current = rows

  const openDay = useCallback(
    (time: string) => {
      body.close('stickers')
      setDay(time)
    },
    [body],
  )
  const draw = useCallback(
    (row: HistoryRow) => <Row row={row} isFresh={body.fresh.take} onDay={openDay} />,
    [body, openDay],
  )
  return (
    <div
      className={`${css.history} ${guarded ? css.guarded : ''}`}
      style={{ marginTop: -space.top, marginBottom: -space.bottom }}
    >
      <MessageList
        ref={body.list}
        rows={frozen.current}
        keyOf={keyOfRow}
        feed={isChannel}
        room={room}
        older={hasMore && <Older body={body} />}
        locked={swiping}
        onScroll={offset => {
          noteOffset(offset)
          setFar(offset > TO_LATEST_AFTER)
        }}
        onView={body.inView.set}
        onOldest={() => void body.now().session.loadOlder()}
        onNewest={hasNewer ? () => void body.now().session.loadNewer() : undefined}
      >
        {draw}
      </MessageList>
      <ToLatest body={body} isFar={isFar} />
      <DayPicker from={day} onClose={() => setDay(null)} />
    </div>
  )
}

/** At the far end: more is coming, or can be asked for. */
function Older({ body }: { body: ChatBody }) {
  const { chat } = useI18n().text
  const loading = body.use(({ session }) => session.loadingOlder || session.loading)
  if (loading) return <Spinner />
  return (
    <Pressable className={css.more} onPress={() => void body.now().session.loadOlder(true)}>
      {chat.loadOlder}
    </Pressable>
  )
}

/**
 * With a focus the button shows at any offset, otherwise only far from the newest end. A wheel
 * turned over it is passed on to the list, so the button doesn't block scrolling.
 */
function ToLatest({ body, isFar }: { body: OwnBody; isFar: boolean }) {
  const { chat } = useI18n().text
  const focus = body.use(now => now.focus)
  const bottom = body.use(now => now.space.bottom)
  const arrived = body.use(({ session }) => session.arrivedBelow)
  if (!focus && !isFar) return null
  return (
    <Pressable
      className={`${measures.toLatest} ${css.toLatest}`}
      style={{ marginBottom: bottom }}
      onWheel={event => body.list.current?.by(-event.deltaY)}
      onPress={() => {
        body.toLatest()
        // The caret goes to the composer only for whoever works without a finger.
        if (worksWithoutFinger()) body.composer.current?.takeCaret()
      }}
    >
      <Icon name="arrow-down" size={16} />
      {chat.toLatest}
      <Badge count={arrived} className={css.arrived} />
    </Pressable>
  )
}
