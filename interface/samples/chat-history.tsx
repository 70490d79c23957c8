/*
 * Feeds MessageList five thousand generated messages and changes them on demand: at the newest
 * end, at the oldest end, and in the middle. State keeps them oldest first, while the list
 * receives a reversed copy, newest first. A message is derived wholly from its number, and the
 * number is read back from the id to continue the sequence at either end.
 */
import { useCallback, useMemo, useRef, useState } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import { MessageList, type MessageListHandle } from '@/ui/chat/MessageList'
import { Bubble } from '@/ui/message/Bubble'
import css from './chat-history.module.css'
import { messageOf } from './parts/messages'

export const title = 'A long history that changes under the reader'

const WORDS = 'We met by the old bridge at seven and walked along the river until it was dark. '

/**
 * The text is repeated one to five times so that heights differ: n = 3 gives 21 % 5 = 1, hence two
 * repeats. Math.abs is needed because older messages have negative numbers, and a negative
 * remainder could make repeat throw. Times are a minute apart, so order by number is also order by
 * time.
 */
const made = (n: number): MessageView =>
  messageOf(`m${n}`, {
    body: `${n}. ${WORDS.repeat(1 + (Math.abs(n * 7) % 5))}`,
    mine: n % 3 === 0,
    createdAt: new Date(Date.UTC(2026, 0, 1) + n * 60_000).toISOString(),
  })

/**
 * Includes from and leaves out to.
 */
const range = (from: number, to: number) => Array.from({ length: to - from }, (_, n) => made(from + n))

const nothing = () => {}
const idOf = ({ id }: MessageView) => id

export default function History() {
  const [messages, change] = useState(() => range(0, 5000))
  const list = useRef<MessageListHandle>(null)
  const rows = useMemo(() => messages.toReversed(), [messages])
  const arrive = () => change(all => [...all, made(Number(all.at(-1)?.id.slice(1)) + 1)])
  // Reads the number out of the first id: from m0 it adds -100 to -1 in front, and the next press
  // reads "-100" from m-100 and adds -200 to -101.
  const older = () =>
    change(all => {
      const first = Number(all[0]?.id.slice(1))
      return [...range(first - 100, first), ...all]
    })
  /** What stands in the middle of the history. */
  const inMiddle = (n: number) => Math.abs(n - messages.length / 2) < 40
  // Touched messages become new objects and the others keep their identity. With 5000 messages the
  // middle is positions 2461 to 2539.
  const grow = () =>
    change(all => all.map((each, n) => (inMiddle(n) ? { ...each, body: `${each.body} ${WORDS}` } : each)))
  // Drops the middle positions divisible by five. On the untouched history that is fifteen
  // messages, m2465 to m2535, and m2500 is one of them.
  const thin = () => change(all => all.filter((_, n) => !inMiddle(n) || n % 5 > 0))
  return (
    <div className={css.page}>
      <p>
        <button type="button" onClick={arrive}>
          A message arrives
        </button>
        <button type="button" onClick={older}>
          Older ones load
        </button>
        <button type="button" onClick={grow}>
          Those in the middle grow
        </button>
        <button type="button" onClick={thin}>
          Some of them go
        </button>
        <button type="button" onClick={() => list.current?.toRow('m2500', 0.5)}>
          To 2500
        </button>
        <button type="button" onClick={() => list.current?.toNewest(true)}>
          To the latest
        </button>
      </p>
      <div className={css.list}>
        <MessageList ref={list} rows={rows} keyOf={idOf}>
          {useCallback(
            (message: MessageView) => (
              <Bubble message={message} conversationId="sample" tailed onReact={nothing} onLink={nothing} />
            ),
            [],
          )}
        </MessageList>
      </div>
    </div>
  )
}
