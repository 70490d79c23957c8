/*
 * Opens the poll composer and prints the draft it creates. One particular question is refused, so
 * that the failing path can be tried as well.
 */
import { useState } from 'react'
import { PollComposer } from '@/features/polls/PollComposer'
import { pause } from '@/lib/timers'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Writing a poll'

export default function Polls() {
  const [writing, write] = useState(false)
  const [said, say] = useState('')
  return (
    <div className={css.column}>
      <ListGroup footer="The question “refused” fails">
        <ListRow title="New poll" onPress={() => write(true)} />
      </ListGroup>
      <Txt>{said}</Txt>
      <PollComposer
        visible={writing}
        onCreate={async draft => {
          // Leaves the composer waiting for 800 ms before either outcome.
          await pause(800)
          // Throwing here rejects the promise and skips `say`, so the draft printed before stays
          // in place.
          if (draft.question === 'refused') throw new Error('VE060')
          say(JSON.stringify(draft))
        }}
        onClose={() => write(false)}
      />
    </div>
  )
}
