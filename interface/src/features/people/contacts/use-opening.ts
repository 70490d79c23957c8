/*
 * Turns a tap on a person, or on the saved chat, into navigation to that chat. A tap takes a lock,
 * gets the chat's id from the messenger, and navigates only if the account and the screen are
 * still the ones it began with.
 */
import { useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { useSplitChats } from '@/lib/layout'
import { accountScope } from '@/lib/messenger/account-scope'
import { useMessenger } from '@/providers/messenger/context'
import { router, useStillHere } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'

/**
 * Takes the place of a person's id in open and opening, so no real id may equal it.
 */
const SAVED = 'saved'

/** Opens chats from a list of people, one at a time. */
export function useOpening() {
  const api = useMessenger()
  const split = useSplitChats()
  const { people } = useI18n().text
  const { attempt } = useAttempt()
  const [opening, setOpening] = useState<string | null>(null)
  // A ref changes at once, while opening changes only with the next drawing; two quick taps would
  // both get past a check on the state.
  const running = useRef(false)
  const stillHere = useStillHere()

  /** Beside the list where there is room. */
  function show(chatId: string) {
    if (split) router.push({ pathname: '/(tabs)/chats', params: { open: chatId } })
    else router.push({ pathname: '/chat/[id]', params: { id: chatId } })
  }

  async function open(who: string) {
    if (running.current) return
    running.current = true
    setOpening(who)
    haptics.select()
    // Taken before the request, so that a change of account during the wait can be noticed
    // afterwards.
    const stillMine = accountScope(api)
    await attempt(
      async () => {
        const chatId = await (who === SAVED ? api.savedChat() : api.openDm(who))
        if (stillMine() && stillHere()) show(chatId)
      },
      { title: people.openFailed },
    )
    // Reached after a finished attempt whether or not it navigated, so the list accepts taps
    // again.
    running.current = false
    setOpening(null)
  }
  return { opening, open, openSaved: () => open(SAVED), isOpeningSaved: opening === SAVED, show }
}
