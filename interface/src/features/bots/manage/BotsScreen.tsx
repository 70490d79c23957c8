/*
 * Lists my bots and makes new ones. `Create` sends name and handle, has the list loaded again and
 * hands the result up to `BotsScreen`, which keeps it in `created`. From there the new token
 * reaches both `NewToken`, for copying, and the samples of `BotApiHelp`. Because `created` is
 * state of the screen, it is gone once the screen is left.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Bot } from '@/lib/messenger/areas/bots'
import { useErrorText } from '@/providers/messenger/answers'
import { useMessenger } from '@/providers/messenger/context'
import { router } from '@/router/router'
import { PERSON_INSET, PersonAvatar } from '@/ui/conversation/PersonAvatar'
import { ListField } from '@/ui/kit/ListField'
import { ListFooter, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { BotApiHelp } from './BotApiHelp'
import { cleanHandle, HANDLE_LENGTH, isBotHandle, NAME_LENGTH } from './bot-form'
import css from './manage.module.css'
import { keepToken, useMyBots } from './my-bots'

/** Null: the answer that had the token was lost. */
type Created = { id: string; handle: string; token: string | null }

const openBot = (id: string) => router.push({ pathname: '/bots/[id]', params: { id } })

/** The route `bots`: the bots that I run, and how to make one. */
export function BotsScreen() {
  const { bots } = useI18n().text
  const { value, loading, error, reload } = useMyBots()
  // Holds only the newest one; making another bot replaces the token that is shown.
  const [created, setCreated] = useState<Created | null>(null)
  const failure = useErrorText(error, bots.loadFailed)
  // Empty also while loading or after a failure, so the form to make a bot is there in every case.
  const mine = value ?? []
  // An error without a list takes the list's place, with a way to retry. If an earlier list is
  // still there it stays, and the error goes into its footer in red.
  return (
    <Screen title={bots.myBots} narrow>
      {created && <NewToken {...created} />}
      {loading ? (
        <Loading />
      ) : error !== null && !value ? (
        <Failed small error={error} onRetry={() => void reload()} />
      ) : (
        <ListGroup
          inset={PERSON_INSET}
          footer={failure ?? (mine.length ? undefined : bots.myBotsCopy)}
          footerTone={failure ? 'danger' : undefined}
        >
          {mine.map(bot => (
            <BotRow key={bot.id} bot={bot} />
          ))}
          {!mine.length && <ListRow title={bots.empty} />}
        </ListGroup>
      )}
      <Create mine={mine} onCreated={setCreated} reload={reload} />
      {mine.length > 0 && <ListFooter>{bots.myBotsCopy}</ListFooter>}
      <BotApiHelp token={created?.token} />
    </Screen>
  )
}

function BotRow({ bot }: { bot: Bot }) {
  const { bots } = useI18n().text
  return (
    <ListRow
      left={
        <PersonAvatar
          person={{ displayName: bot.name, avatarColor: 'var(--brand)', avatarUrl: bot.avatarUrl }}
        />
      }
      title={bot.name}
      subtitle={bot.disabled ? bots.disabled : `@${bot.handle}`}
      onPress={() => openBot(bot.id)}
    />
  )
}

/**
 * Without a token only the way to the bot's own screen remains, and the footer says why.
 */
function NewToken({ id, handle, token }: Created) {
  const { bots } = useI18n().text
  return (
    <ListGroup header={`@${handle}`} inset={ROW_PAD} footer={token ? bots.tokenOnce : bots.tokenUnknown}>
      {token && <div className={css.token}>{token}</div>}
      {token && (
        <ListRow
          title={bots.tokenCopy}
          chevron={false}
          onPress={() => void copyPressed(token, bots.tokenCopied)}
        />
      )}
      <ListRow title={bots.configure} onPress={() => openBot(id)} />
    </ListGroup>
  )
}

type CreateProps = {
  /**
   * The bots known before the creation; `make` needs them to tell a new one from an old one.
   */
  mine: readonly Bot[]
  onCreated: (created: Created) => void
  reload: () => Promise<void>
}

function Create({ mine, onCreated, reload }: CreateProps) {
  const { bots } = useI18n().text
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  const [name, setName] = useState('')
  const [typed, setHandle] = useState('')
  // What is checked and sent is the cleaned handle, while the field keeps what was typed.
  const handle = cleanHandle(typed)
  // Not asked while a creation is running, and no longer after a success, which empties both
  // fields.
  useUnsaved([name, typed].some(text => text.trim()) && busy === null)
  // Guards the button and Enter alike, since a disabled button wouldn't stop Enter.
  const ready = name.trim() !== '' && isBotHandle(handle)

  /**
   * When only the answer was lost, the bot is there and its token gone. A browser may have asked again by itself, and
   * heard that the name is taken.
   */
  async function make(): Promise<Created> {
    try {
      return { handle, ...(await api.createBot(name.trim(), handle)) }
    } catch (error) {
      // A code such as `BT003` is a clear refusal: no bot was made, and the error goes on as it
      // is. `BT002`, or anything that isn't a code, such as a broken connection, leaves it open,
      // so the list is asked. If that fails too, it counts as empty.
      const wasRefused =
        error instanceof Error && /^BT\d{3}$/.test(error.message) && error.message !== 'BT002'
      const now = wasRefused ? [] : await api.myBots().catch(() => [])
      // The handle alone isn't enough: a bot in `mine` was there before, and trying its handle
      // again must end in the error, not in a success.
      const found = now.find(bot => bot.handle === handle && !mine.some(({ id }) => id === bot.id))
      if (!found) throw error
      return { id: found.id, handle, token: null }
    }
  }
  const create = () =>
    attempt(
      async () => {
        // Taken before the request, so that it stands for the account that asked. If that has
        // changed by the time of the answer, the token is neither kept nor shown.
        const stillMine = accountScope(api)
        // Loads the list again after a failure too, as the bot may exist all the same. Nothing
        // waits for it.
        const made = await make().finally(() => void reload())
        if (!stillMine()) return
        // After a lost answer there is no token to keep, but the bot is still reported as made.
        if (made.token) keepToken(made.id, made.token)
        haptics.success()
        onCreated(made)
        // Reached only on success; after an error both texts stay for another try.
        setName('')
        setHandle('')
      },
      { otherwise: bots.createFailed, mark: 'create' },
    )
  return (
    <>
      <ListGroup header={bots.createTitle} inset={ROW_PAD} footer={bots.handleRule}>
        <ListField
          value={name}
          onChangeText={setName}
          maxLength={NAME_LENGTH}
          accessibilityLabel={bots.nameLabel}
          placeholder={bots.namePlaceholder}
        />
        <ListField
          prefix="@"
          value={typed}
          onChangeText={setHandle}
          maxLength={HANDLE_LENGTH + 1}
          autoCapitalize="none"
          autoCorrect={false}
          accessibilityLabel={bots.handleLabel}
          placeholder={bots.handlePlaceholder}
          onSubmitEditing={() => ready && void create()}
        />
      </ListGroup>
      <PrimaryButton
        icon="add"
        label={bots.create}
        disabled={!ready}
        loading={busy !== null}
        onPress={() => void create()}
      />
    </>
  )
}
