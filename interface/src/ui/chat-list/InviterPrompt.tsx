import { useEffect, useRef, useState } from 'react'
import { INVITER_ASKED_KEY } from '@/lib/accounts/areas'
import { PENDING_INVITE_KEY } from '@/lib/links/pending'
import { accountHere, accountScope } from '@/lib/messenger/account-scope'
import { createSetting } from '@/lib/storage/setting'
import { storage } from '@/lib/storage/storage'
import { useStore } from '@/lib/store'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { useFocused } from '@/router/router'
import { InviterCard } from './InviterCard'

const closed = createSetting(
  'velmo.inviter-prompt.hidden',
  text => text === '1',
  on => (on ? '1' : ''),
)

type Props = { /** No chats stand below it yet. */ loading: boolean }

/** Asks somebody new who invited them, as long as the server wants to know. */
export function InviterPrompt({ loading }: Props) {
  const { placeholder } = useMessenger()
  const hidden = useStore(closed)
  return !hidden && !placeholder && <Prompt key={accountHere()} loading={loading} />
}

function Prompt({ loading }: Props) {
  const api = useMessenger()
  const [asked, setAsked] = useState(() => storage.get(INVITER_ASKED_KEY) === '1')
  const [shown, show] = useState(asked)
  const focused = useFocused()
  // Coming or going, it would move the chats away from under a finger.
  const mayMove = !focused || loading
  if (mayMove && shown !== asked) show(asked)

  // At the start, and each time the list comes to the front until it is known: a friend's link tells it, too.
  const wants = useRef(true)
  const began = useRef(false)
  // Going on to a chat drops no answer: while one is there the question may come.
  const dropAnswer = useRef(() => {})
  useEffect(() => () => dropAnswer.current(), [])
  useEffect(() => {
    if (!wants.current || (began.current && !focused)) return
    began.current = true
    const stillMine = accountScope(api)
    dropAnswer.current()
    dropAnswer.current = whenAnswered(api.inviterPending(), pending => {
      // That link is still to be opened.
      if (!stillMine() || (pending && storage.get(PENDING_INVITE_KEY))) return
      wants.current = pending
      if (pending) storage.set(INVITER_ASKED_KEY, '1')
      else storage.remove(INVITER_ASKED_KEY)
      setAsked(pending)
    })
  }, [api, focused])

  return shown && <InviterCard onClose={() => closed.set(true)} />
}
