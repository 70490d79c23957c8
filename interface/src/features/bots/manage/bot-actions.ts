/*
 * Holds the operations on one bot and the state of its token on the screen. Each operation runs
 * through the one shared attempt, which also supplies busy. Those that change the bot hand
 * changeBots a request and a function that works the result into the list of own bots, while
 * opening the chat leaves that list alone.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Bot, BotChanges } from '@/lib/messenger/areas/bots'
import { useMessenger } from '@/providers/messenger/context'
import { router, useStillHere } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'
import { usePickAvatar } from '@/ui/kit/usePickAvatar'
import { forgetBot } from '../known'
import { dropToken, freshToken, keepToken, useMyBots } from './my-bots'

/** What can be done with a bot; one thing at a time. */
export function useBotActions(bot: Bot) {
  const { bots } = useI18n().text
  const { id } = bot
  const api = useMessenger()
  const { change: changeBots } = useMyBots()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const pickAvatar = usePickAvatar()
  // Read once at mount: a token kept earlier in this session is there again, but masked, as
  // revealed starts false.
  const [token, setToken] = useState(() => freshToken(id))
  const [revealed, reveal] = useState(false)

  // Builds a list updater that replaces only the entry with this id: take({ tokenHint: 'wxyz' })
  // changes that one field and leaves the other bots as the same objects.
  const take = (news: Partial<Bot>) => (list: Bot[]) =>
    list.map(each => (each.id === id ? { ...each, ...news } : each))

  async function update(changes: BotChanges) {
    await changeBots({ request: () => api.updateMyBot(id, changes), accept: take(changes) })
    forgetBot(id)
  }
  return {
    busy,
    token,
    revealed,
    reveal: () => reveal(true),
    save: (changes: BotChanges) =>
      attempt(() => update(changes), { otherwise: bots.saveFailed, mark: 'save' }),
    flip: (name: 'joinGroups' | 'privacy' | 'inline', on: boolean) =>
      void attempt(() => update({ [name]: on }), { otherwise: bots.saveFailed, mark: name }),
    changeAvatar: () =>
      void attempt(
        async () => {
          // Closing the picker without a choice ends here, before any request.
          const picked = await pickAvatar({ video: false })
          if (!picked) return
          await changeBots({
            request: () => api.setBotAvatar(id, picked.photo),
            accept: (list, avatarUrl) => take({ avatarUrl })(list),
          })
        },
        { otherwise: bots.avatarFailed, mark: 'avatar' },
      ),
    openChat: () =>
      void attempt(
        async () => {
          // Taken before the wait, so that an answer arriving after a change of account or screen
          // opens no chat.
          const stillMine = accountScope(api)
          const chat = await api.openDm(id)
          if (stillMine() && stillHere()) router.push({ pathname: '/chat/[id]', params: { id: chat } })
        },
        { mark: 'chat' },
      ),
    rotate: () =>
      void attempt(
        async () => {
          const stillMine = accountScope(api)
          const issued = await changeBots({
            request: () => api.rotateBotToken(id),
            accept: (list, next) => take({ tokenHint: next.slice(-4) })(list),
          })
          // Leaving an account clears the kept tokens; storing this one afterwards would put it
          // among those of the next account.
          if (!stillMine()) return
          keepToken(id, issued)
          setToken(issued)
          reveal(true)
          haptics.success()
        },
        { otherwise: bots.tokenRotateFailed, mark: 'rotate' },
      ),
    remove: () =>
      attempt(
        async () => {
          await changeBots({
            request: () => api.deleteMyBot(id),
            accept: list => list.filter(each => each.id !== id),
          })
          dropToken(id)
          forgetBot(id)
        },
        { otherwise: bots.deleteFailed, mark: 'delete' },
      ),
    stillHere,
  }
}
