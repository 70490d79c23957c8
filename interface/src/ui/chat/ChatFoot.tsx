import { memo } from 'react'
import { ChatComposer } from './ChatComposer'
import { useBody } from './chat-body'
import { Slots, useSlots } from './slots'

/** Where one writes, or what stands there instead. */
export const ChatFoot = memo(function ChatFoot() {
  const body = useBody()
  const writes = body.use(({ canCompose, view }) => canCompose && view !== 'topics' && view !== 'join')
  const recording = body.use(({ layers }) => layers.has('recording'))
  const [next] = useSlots('Foot', ['search', 'selection', 'suggest', 'readOnly'])
  // An open microphone stays in sight.
  const other = recording && writes ? undefined : next
  return (
    <>
      {/* Only hidden: the text and its caret live in it. */}
      {writes && (
        <div hidden={other?.name === 'search'}>
          <ChatComposer body={body} covered={other !== undefined} />
        </div>
      )}
      {other && <other.View />}
      <Slots place="Panel" names={['stickers']} />
    </>
  )
})
