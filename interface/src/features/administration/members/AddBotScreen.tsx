/*
 * Searches for bots by handle and adds the chosen one to a conversation as an admin. Typed text is
 * cleaned into a query, `useAnswers` turns that into a list through `findBots`, and a press on a
 * row asks for confirmation before `add` sends the request. What happens after the request depends
 * on whether the same account and the same screen are still there.
 */
import { useState } from 'react'
import { forgetBot } from '@/features/bots/entry'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { Person } from '@/lib/messenger/records/person'
import { showToast } from '@/lib/toast'
import { useAnswers } from '@/providers/messenger/answers'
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
import { Failed, Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'

const ASK_AFTER_MS = 260
const SHORTEST = 2

/** An older backend doesn't say who is a bot: then the handle does. */
export const isBot = ({ isBot, velmoId }: Person) => isBot ?? /bot$/i.test(velmoId)

/**
 * Results are filtered here as well, so anybody `isBot` doesn't recognise is left out even if the
 * search returned them. It stands outside the component and so stays the same function at each
 * render.
 */
const findBots = async (api: MessengerApi, query: string) =>
  (await api.searchPeople(query, { onlyBots: true })).filter(isBot)

/** A bot comes in as an admin: that is the only way for it to write in a channel. */
export function AddBotScreen({ conversationId }: { conversationId: string }) {
  const { text, fill } = useI18n()
  const { bots, common } = text
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const [typed, setTyped] = useState('')
  const query = typed.trim().replace(/^@/, '').toLowerCase()
  const asked = query.length >= SHORTEST
  // Null stands for having nothing to ask. The view checks `asked` too before it shows results, an
  // error or the empty state.
  const { list, waiting, error, reload } = useAnswers(asked ? query : null, ASK_AFTER_MS, findBots)

  async function add({ id }: Person) {
    // Taken before the request, so that it belongs to the account that pressed. The check after
    // the wait then notices a change of account.
    const stillMine = accountScope(api)
    const added = await attempt(() => api.addBotAdmin(conversationId, id), {
      otherwise: bots.addBotFailed,
      mark: id,
    })
    // A failed attempt ends here, and so does one whose account is no longer current: neither gets
    // the toast or leaves the screen.
    if (!added || !stillMine()) return
    forgetBot(id)
    haptics.success()
    showToast({ text: bots.addBotDone })
    // The toast is shown wherever the person is by now, but going back is only right from this
    // screen; elsewhere it would close another one.
    if (stillHere()) goBack()
  }
  // Adding gives the bot admin rights, so the press on a row only opens the question, and `add`
  // runs from its answer.
  const ask = (bot: Person) =>
    askConfirm(
      fill(bots.addBotQuestion, { handle: bot.velmoId }),
      bots.addBotCopy,
      { label: bots.addBot, onPress: () => void add(bot) },
      common.cancel,
    )
  // With too short a query only the hint shows. The empty state requires a null error, so that a
  // failed search isn't taken for one without matches.
  return (
    <Screen
      title={bots.addBot}
      top={<SearchField value={typed} onChangeText={setTyped} placeholder={bots.addBotSearch} />}
    >
      <ListFooter>{bots.addBotHint}</ListFooter>
      {waiting && <Loading />}
      {asked && !waiting && error !== null && <Failed error={error} onRetry={reload} />}
      {asked && !waiting && error === null && list.length === 0 && (
        <EmptyState icon="hardware-chip-outline" title={bots.addBotEmpty} />
      )}
      {asked && !waiting && list.length > 0 && (
        <ListGroup inset={PERSON_INSET}>
          {list.map(bot => (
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
