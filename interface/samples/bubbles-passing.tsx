/*
 * Measures what it costs to move a window of 14 messages over a thousand rows, one row at a time.
 * The messages are built once, outside the component, so the timing covers drawing and not their
 * making. Each step drops the first bubble and mounts one at the end, since the others keep their
 * keys.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Bubble } from '@/ui/message/Bubble'
import css from './bubbles.module.css'
import { Lane } from './parts/Lane'
import { kinds, messageOf, type Sample } from './parts/messages'

export const title = 'What a thousand messages cost that scroll past'

const ROWS = 1000
const IN_VIEW = 14

const words = 'See you at seven by the old bridge and bring the map with you please'.split(' ')

const others = Object.values(kinds)
/**
 * The word count runs from 1 to 15 and starts over: 16 gives '16 See you'.
 */
const text = (n: number): Sample => ({ body: `${n} ${words.slice(0, 1 + (n % words.length)).join(' ')}` })

/** As in an ordinary chat: nine texts, then something else. */
const messages = Array.from({ length: ROWS + IN_VIEW }, (_, n) => {
  // The parent fields are dropped from the samples before the message is built. Only multiples of
  // ten reach the division, so the index is whole: 30 takes entry 3, wrapped to the length of the
  // list.
  const {
    parent: _parent,
    parentPending: _pending,
    ...part
  } = n % 10 ? text(n) : others[(n / 10) % others.length]!
  return messageOf(`m${n}`, { ...part, mine: n % 3 === 0 })
})

const nothing = () => {}

export default function Passing() {
  const [first, setFirst] = useState(0)
  const [result, setResult] = useState('')
  const pass = () => {
    let elements = 0
    const start = performance.now()
    for (let row = 1; row <= ROWS; row++) {
      // Forces a draw for each row. Without it React would batch the thousand updates and draw
      // just the last.
      flushSync(() => setFirst(row))
      // Ten samples, each adding a tenth, give the mean; divided by 14 below, 1400 elements come
      // out as 100 per message.
      if (row % 100 === 0) elements += document.querySelectorAll('[data-passing] *').length / 10
    }
    setResult(JSON.stringify({ ms: performance.now() - start, elements: elements / IN_VIEW }))
  }
  return (
    <Lane className={css.lane}>
      <PrimaryButton label="Scroll past" onPress={pass} />
      <output>{result}</output>
      <div data-passing>
        {messages.slice(first, first + IN_VIEW).map(message => (
          <Bubble
            key={message.id}
            conversationId="sample"
            message={message}
            tailed
            quickReaction="👍"
            onReact={nothing}
            onLink={nothing}
            onSwipeReply={nothing}
          />
        ))}
      </div>
    </Lane>
  )
}
