/*
 * Turns the handle of an opened link into a person and offers to start a chat with them. The
 * handle is lowercased once and is then the key of a followed lookup, which also claims the
 * inviter on the side. One's own handle is not looked up; the screen goes back instead. A person
 * found wins over any error, a network error offers a retry, and other failures end in the same
 * message as an unknown handle.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import type { Person } from '@/lib/messenger/records/person'
import { useAuth } from '@/providers/auth/auth'
import { useContactNames, withPeopleNames } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { goBack } from '@/router/back'
import { useFocused } from '@/router/router'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { useOpenConversation } from '@/ui/conversation/useOpenConversation'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './personal.module.css'

const people = createFollowed<Person>({
  async ask(api, handle) {
    // Each time, also once the network is back; the server decides whether it counts.
    void api.claimInviter(handle).catch(() => {})
    // The search may bring several people, and only an exact ID counts. The velmoId is lowercased
    // here but the handle is not, so callers must pass it in lower case: "Anna" would match
    // nobody. The null stands for not found.
    const found = await api.searchPeople(handle)
    return found.find(({ velmoId }) => velmoId.toLowerCase() === handle) ?? null
  },
})

/** Somebody whose link was opened. */
export function PersonLinkScreen({ handle: typed }: { handle: string }) {
  const api = useMessenger()
  const { person: texts, invite } = useI18n().text
  const { profile } = useAuth()
  const handle = typed.toLowerCase()
  const isMine = profile?.velmoId.toLowerCase() === handle
  // Asks only for somebody else's handle, and only once the api is no longer a placeholder.
  const { value: person, error, loading, reload } = useFollowed(people, handle, !isMine && !api.placeholder)

  const focused = useFocused()
  // isMine can turn true after mounting, when the profile arrives. Waiting for focus keeps goBack
  // from closing another screen that lies on top.
  useEffect(() => {
    if (isMine && focused) goBack()
  }, [isMine, focused])

  return (
    <Screen narrow title={texts.title}>
      {person ? (
        <Found person={person} />
      ) : isNetworkError(error) ? (
        <Failed error={error} onRetry={reload} />
      ) : loading || isMine ? (
        <Loading />
      ) : (
        <EmptyState
          icon="person-outline"
          title={invite.notFound}
          copy={invite.notFoundCopy}
          action={{ label: invite.back, onPress: () => goBack() }}
        />
      )}
    </Screen>
  )
}

function Found({ person }: { person: Person }) {
  const api = useMessenger()
  const { chat } = useI18n().text
  // withPeopleNames works on lists, so the one person is wrapped and unwrapped again. Only the
  // heading and the avatar's letter take the name from the contacts; colour, photo, ID and the
  // chat to open come from the original record.
  const [shown = person] = withPeopleNames([person], useContactNames())
  const { attempt, busy } = useAttempt()
  const open = useOpenConversation()
  return (
    <div className={css.hero}>
      <Avatar
        size={92}
        label={letterOf(shown.displayName)}
        color={person.avatarColor}
        url={person.avatarUrl}
      />
      <Txt variant="title" role="heading" aria-level={2} numberOfLines={2}>
        {shown.displayName}
      </Txt>
      <Txt tone="muted">@{person.velmoId}</Txt>
      <div className={css.action}>
        <PrimaryButton
          icon="chatbubble"
          label={chat.placeholder}
          loading={busy !== null}
          onPress={() => void attempt(async () => open(await api.openDm(person.id)), { mark: 'write' })}
        />
      </div>
    </div>
  )
}
