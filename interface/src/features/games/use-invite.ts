import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { SessionGame } from '@/lib/messenger/areas/games'
import { useMessenger } from '@/providers/messenger/context'
import { router, useStillHere } from '@/router/router'
import { useAttempt } from '@/ui/kit/useAttempt'
import { inviteToGame } from './invitations'

/** Starts a game in a chat and goes there, unless the person has gone elsewhere meanwhile. `inviting`: the kind. */
export function useInvite() {
  const api = useMessenger()
  const { text } = useI18n()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const invite = (chat: string, kind: SessionGame) => {
    haptics.tap()
    const start = async () => {
      const id = await inviteToGame(api, text, chat, kind)
      haptics.success()
      if (stillHere()) router.replace({ pathname: '/g/[game]', params: { game: kind, id } })
    }
    void attempt(start, { title: '', otherwise: text.games.loadFailed, mark: kind })
  }
  return { invite, inviting: busy }
}
