import { useEffect, useState } from 'react'
import { forgetBot } from '@/features/bots/entry'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Person } from '@/lib/messenger/records/person'
import { later } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { useStillHere } from '@/router/router'
import { BotBadge } from '@/ui/badges/BotBadge'
import { PERSON_INSET, PersonAvatar } from '@/ui/conversation/PersonAvatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListFooter, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { Screen } from '@/ui/kit/Screen'
import { SearchField } from '@/ui/kit/SearchField'
import { Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'

const ASK_AFTER_MS = 260
const SHORTEST = 2

/** An older backend doesn't say who is a bot: then the handle does. */
export const isBot = ({ isBot, velmoId }: Person) => isBot ?? /bot$/i.test(velmoId)

/** The bots that a name may mean; null while they are looked for. */
function useFoundBots(query: string) {
  const api = useMessenger()
  const [found, setFound] = useState<{ query: string; bots: Person[] } | null>(null)
  useEffect(() => {
    if (query.length < SHORTEST) return
    let wanted = true
    const take = (people: Person[]) => wanted && setFound({ query, bots: people.filter(isBot) })
    const callOff = later(ASK_AFTER_MS, () => {
      api.searchPeople(query).then(take, () => take([]))
    })
    return () => {
      wanted = false
      callOff()
    }
  }, [api, query])
  if (query.length < SHORTEST) return []
  return found?.query === query ? found.bots : null
}

/** A bot comes in as an admin: that is the only way for it to write in a channel. */
export function AddBotScreen({ conversationId }: { conversationId: string }) {
  const { text, fill } = useI18n()
  const { bots, common } = text
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const [typed, setTyped] = useState('')
  const query = typed.trim().replace(/^@/, '').toLowerCase()
  const found = useFoundBots(query)

  async function add({ id }: Person) {
    const stillMine = accountScope(api)
    const added = await attempt(() => api.addBotAdmin(conversationId, id), {
      otherwise: bots.addBotFailed,
      mark: id,
    })
    if (!added || !stillMine()) return
    forgetBot(id)
    haptics.success()
    showToast({ text: bots.addBotDone })
    if (stillHere()) goBack()
  }
  const ask = (bot: Person) =>
    askConfirm(
      fill(bots.addBotQuestion, { handle: bot.velmoId }),
      bots.addBotCopy,
      { label: bots.addBot, onPress: () => void add(bot) },
      common.cancel,
    )
  return (
    <Screen
      title={bots.addBot}
      top={<SearchField value={typed} onChangeText={setTyped} placeholder={bots.addBotSearch} />}
    >
      <ListFooter>{bots.addBotHint}</ListFooter>
      {found === null && <Loading />}
      {found?.length === 0 && query.length >= SHORTEST && (
        <EmptyState icon="hardware-chip-outline" title={bots.addBotEmpty} />
      )}
      {found !== null && found.length > 0 && (
        <ListGroup inset={PERSON_INSET}>
          {found.map(bot => (
            <ListRow
              key={bot.id}
              left={<PersonAvatar person={bot} />}
              title={bot.displayName}
              badge={<BotBadge label={bots.badge} />}
              subtitle={`@${bot.velmoId}`}
              loading={busy === bot.id}
              chevron={false}
              onPress={() => ask(bot)}
            />
          ))}
        </ListGroup>
      )}
    </Screen>
  )
}
