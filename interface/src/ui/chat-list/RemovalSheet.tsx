/*
 * Offers the ways to remove or leave one chat in an action sheet. A direct chat is judged by its
 * row alone; for a group or channel the conversation is asked for first, and until the answer
 * comes there are no ways and the sheet shows a spinner. Then one of six cases is picked by kind
 * and ownership, and its ways become the actions. A way with a question runs its step only after a
 * confirmation.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow, ConversationView } from '@/lib/messenger/records/conversation'
import { whenAnswered } from '@/lib/timers'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { Spinner } from '@/ui/kit/Spinner'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './RemovalSheet.module.css'
import { useLeaveConversation } from './useLeaveConversation'

/**
 * A null conversation means that the request is over without a result. That differs from having no
 * probe at all, which means still waiting.
 */
type Probe = { id: string; conversation: ConversationView | null }

/** A group or channel as the server has it, for who owns it; none until that is known. */
function useProbe(target: ConversationRow | undefined): Probe | undefined {
  const api = useMessenger()
  const [probe, setProbe] = useState<Probe>()
  // A direct chat has no owner to find out, so it gets no id here and nothing is asked.
  const id = target?.kind === 'dm' ? undefined : target?.id
  useEffect(() => {
    if (!id) return
    const take = (conversation: ConversationView | null) => setProbe({ id, conversation })
    // A failure counts as an answer too. Otherwise the spinner would stay for good; this way the
    // person gets the ways of somebody who isn't the owner.
    const stop = whenAnswered(api.getConversation(id), take, () => take(null))
    return () => {
      stop()
      setProbe(undefined)
    }
  }, [api, id])
  // Effects clean up after the render, so when the target goes from one group to another, the
  // first render still has the probe of the old one. Comparing the ids keeps its ownership from
  // deciding for the new chat.
  return probe?.id === id ? probe : undefined
}

type Way = Omit<SheetAction, 'danger' | 'onPress'> & {
  /** Asked before. What asks nothing can be taken back. */
  question?: string
  step: () => unknown
}

/**
 * `owned` counts for groups and channels only. Saved messages are a direct chat by kind and are
 * told apart last.
 */
function caseOf(target: ConversationRow, owned: boolean) {
  if (target.kind === 'channel') return owned ? 'ownChannel' : 'channel'
  if (target.kind === 'group') return owned ? 'ownGroup' : 'group'
  return isSavedChat(target) ? 'saved' : 'person'
}

function useWays(target: ConversationRow | undefined): Way[] {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { unsubscribe } = useLeaveConversation()
  const { chats, channels, about } = useI18n().text
  const { attempt } = useAttempt()
  const probe = useProbe(target)
  if (!target || (target.kind !== 'dm' && !probe)) return []

  const { id, kind, title } = target
  // Makes a step out of a call that takes the chat's id. The list is loaded again only if the call
  // went through.
  const then = (step: (chatId: string) => Promise<unknown>) => async () => {
    if (await attempt(() => step(id))) void refresh()
  }
  // The methods are handed over without their object, so they are called without `this` and must
  // not depend on it.
  const erase = then(api.deleteConversation)
  const hide = then(api.hideConversation)
  // Unknown, it may be one that nobody finds again: then leaving it has to ask.
  const channel = probe?.conversation ?? { id, kind, title, isPublic: false }

  const ways: Record<ReturnType<typeof caseOf>, Way[]> = {
    ownChannel: [
      {
        key: 'delete-channel',
        label: channels.deleteChannel,
        hint: channels.deleteChannelHint,
        icon: 'trash-outline',
        question: channels.deleteChannelAsk,
        step: erase,
      },
    ],
    channel: [
      {
        key: 'unsubscribe',
        label: channels.unsubscribe,
        icon: 'exit-outline',
        // Has no question of its own, as unsubscribe gets the channel with `isPublic` to go by. It
        // isn't wrapped in `then` either, so no refresh follows from here.
        step: () => unsubscribe(channel, () => {}),
      },
    ],
    ownGroup: [
      {
        key: 'delete-group',
        label: about.deleteGroup,
        hint: about.deleteGroupHint,
        icon: 'trash-outline',
        question: about.deleteGroupAsk,
        step: erase,
      },
    ],
    group: [
      {
        key: 'leave',
        label: about.leaveGroup,
        hint: chats.leaveGroupHint,
        icon: 'exit-outline',
        question: about.leaveGroupAsk,
        step: then(api.leaveGroup),
      },
    ],
    saved: [
      {
        key: 'mine',
        label: chats.removeMine,
        hint: chats.removeSavedMineHint,
        icon: 'eye-off-outline',
        step: hide,
      },
      {
        key: 'both',
        label: chats.removeSavedAll,
        hint: chats.removeSavedAllHint,
        icon: 'trash-outline',
        question: chats.removeSavedAllAsk,
        step: erase,
      },
    ],
    person: [
      {
        key: 'mine',
        label: chats.removeMine,
        hint: chats.removeMineHint,
        icon: 'eye-off-outline',
        step: hide,
      },
      {
        key: 'both',
        label: chats.removeBoth,
        hint: chats.removeBothHint,
        icon: 'trash-outline',
        question: chats.removeBothAsk,
        step: erase,
      },
    ],
  }
  // Without a conversation nobody counts as the owner: a group whose request failed falls under
  // 'group' and offers leaving, not deletion.
  return ways[caseOf(target, probe?.conversation?.myRole === 'owner')]
}

type Props = { target: ConversationRow | undefined; onClose: () => void }

/** The ways to get rid of a chat, which depend on what it is and on whose it is. */
export function RemovalSheet({ target, onClose }: Props) {
  const { chats, common } = useI18n().text
  const titleOf = useChatTitle()
  const ways = useWays(target)

  // Takes `question` and `step` out, so that the sheet gets plain actions. All but the key 'mine'
  // are marked as dangerous: for a person, removing it for oneself looks normal and removing it
  // for both looks red.
  const actionOf = ({ question, step, ...way }: Way): SheetAction => {
    const { label } = way
    const ask = () => {
      if (!question) return void step()
      askConfirm(label, question, { label, danger: true, onPress: () => void step() }, common.cancel)
    }
    return { ...way, danger: way.key !== 'mine', onPress: ask }
  }
  const copies = {
    ownChannel: undefined,
    channel: undefined,
    ownGroup: undefined,
    group: chats.removeGroupCopy,
    saved: undefined,
    person: chats.removeCopy,
  }
  // Read from the ways, since the probe stays inside useWays. Looking for the group's key is
  // enough: both channel cases have no copy, so ownership makes no difference there.
  const owned = ways.some(({ key }) => key === 'delete-group')
  return (
    <ActionSheet
      visible={target !== undefined}
      title={target && titleOf(target)}
      copy={target && copies[caseOf(target, owned)]}
      actions={ways.map(actionOf)}
      top={
        target && !ways.length
          ? () => (
              <span className={css.asking}>
                <Spinner />
              </span>
            )
          : undefined
      }
      onClose={onClose}
    />
  )
}
