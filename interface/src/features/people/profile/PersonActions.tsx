/*
 * Builds the tiles under a person's name and the sheet with the rarer actions. Writing and calling
 * both go through one helper that finds or creates the chat first, then acts only if the account
 * and screen have not changed. Whether there is a chat, whether the person is a bot and whether
 * they are blocked decide which tiles and entries exist. Renaming and reporting are passed to the
 * owner through showSheet.
 */
import { useState } from 'react'
import { startCall } from '@/features/call/entry'
import { useStartSecret } from '@/features/secret/entry'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import { toggleMuted, useMuted } from '@/lib/messenger/mutes'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { textOf } from '@/router/params'
import { router, useParams, useStillHere } from '@/router/router'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { useAttempt } from '@/ui/kit/useAttempt'
import { HeroAction, HeroActions, longestWord } from './HeroAction'
import { type Shown, useBlocking } from './usePerson'

type Props = Shown & {
  /** Where I met them; a report names it. */
  from: string
  onClose?: () => void
}

export function PersonActions({ person, name, chat, space, isMyBot, from, showSheet, onClose }: Props) {
  const { text } = useI18n()
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { attempt } = useAttempt()
  const stillHere = useStillHere()
  // The chat named in the route's parameters, which write compares with the chat it is about to
  // open.
  const beside = textOf(useParams().chat)
  const muted = useMuted(chat?.id ?? '', chat?.muted)
  const { blocked, canBlock, block, unblock } = useBlocking(person)
  const secret = useStartSecret()
  const [isOpen, open] = useState(false)

  /** Our chat, made when there is none. */
  async function withChat(use: (id: string) => void) {
    // Taken before openDm is awaited. Without this check and stillHere, a late answer could open a
    // chat or start a call after the user had switched accounts or left.
    const stillMine = accountScope(api)
    const open = async () => {
      // An existing chat needs no request; openDm runs only when there is none.
      const id = chat?.id ?? (await api.openDm(person.id))
      if (stillMine() && stillHere()) use(id)
    }
    await attempt(open, { mark: 'chat' })
  }

  function write(id: string) {
    // It stands right under this pane.
    if (onClose && beside === id) return onClose()
    router.push({ pathname: '/chat/[id]', params: { id } })
  }
  async function mute({ id, muted }: NonNullable<typeof chat>) {
    haptics.tap()
    // The list is fetched anew only when the attempt reports success; after a failure there is
    // nothing new to show.
    if (await attempt(() => toggleMuted(id, muted, api.setMuted))) void refresh()
  }

  // The place of meeting goes first and our own chat is the fallback. With neither, there is no
  // conversation to name and the report entry is left out below.
  const conversationId = from || chat?.id
  const more: SheetAction[] = [
    { key: 'rename', icon: 'person-outline', label: text.rename.title, onPress: () => showSheet('rename') },
  ]
  // Governs the call tile and the secret chat entry alike, so a bot or a blocked person gets
  // neither.
  const canCall = !person.isBot && !blocked
  if (secret && canCall)
    more.push({
      key: 'secret',
      icon: 'lock-closed',
      label: secret.label,
      // The second argument tells whether an ordinary chat with them already exists.
      onPress: () => void attempt(() => secret.start(person.id, Boolean(chat))),
    })
  if (conversationId && !isMyBot)
    more.push({
      key: 'report',
      icon: 'flag-outline',
      label: text.chat.report,
      onPress: () => showSheet({ personId: person.id, conversationId }),
    })
  // One entry at a time: unblock for somebody blocked, block otherwise. One's own bot gets
  // neither.
  if (canBlock && !isMyBot)
    more.push(
      blocked
        ? { key: 'unblock', icon: 'hand-left-outline', label: text.privacy.unblock, onPress: unblock }
        : { key: 'block', icon: 'hand-left-outline', label: text.chat.block, danger: true, onPress: block },
    )

  const labels = {
    write: text.chat.placeholder,
    mute: muted ? text.about.soundOff : text.about.sound,
    call: text.calls.titleFallback,
    more: text.chat.more,
  }
  // One word sets the letter size for the whole row. From "Sound off", "Call" and "Message" it
  // would be "Message", since words are compared and not whole labels. Tiles that are not drawn
  // give an empty text, so a hidden label can't shrink the others.
  const fit = longestWord([labels.write, chat ? labels.mute : '', canCall ? labels.call : '', labels.more])
  // Two lines let a label of several words wrap, which is why fitting its longest word is enough.
  const tile = { space, fit, lines: 2 }
  return (
    <>
      <HeroActions>
        <HeroAction {...tile} icon="chatbubble" label={labels.write} onPress={() => void withChat(write)} />
        {chat && (
          <HeroAction
            {...tile}
            icon={muted ? 'notifications-off' : 'notifications'}
            label={labels.mute}
            accessibilityLabel={text.about.sound}
            hint={text.person.muteCopy}
            checked={!muted}
            onPress={() => void mute(chat)}
          />
        )}
        {canCall && (
          <HeroAction
            {...tile}
            icon="call"
            label={labels.call}
            onPress={() => void withChat(id => startCall(id, false))}
          />
        )}
        <HeroAction {...tile} icon="ellipsis-horizontal" label={labels.more} onPress={() => open(true)} />
      </HeroActions>
      <ActionSheet visible={isOpen} title={name} actions={more} onClose={() => open(false)} />
    </>
  )
}
