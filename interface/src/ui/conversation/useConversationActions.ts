import { useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { conversationLink, linkToGive } from '@/lib/links/invite'
import { isClosedChannel } from '@/lib/messenger/closed-channel'
import { toggleMuted, useMuted } from '@/lib/messenger/mutes'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { copyLink, shareLink } from '@/lib/share-sheet'
import { useChatListActions, useListedChat } from '@/providers/messenger/chat-list/chat-list'
import { useMessenger } from '@/providers/messenger/context'
import { leaveScreensOf, useLeaveConversation } from '@/ui/chat-list/useLeaveConversation'
import { useAttempt, type Words } from '@/ui/kit/useAttempt'
import { usePickAvatar } from '@/ui/kit/usePickAvatar'
import { usePrimaryInvite } from './useInvites'

/**
 * What can be done with a whole group or channel. `reload` reads it anew after a change; whether that works is nothing
 * that a person has to hear. `busy` names the change that is on its way: its switch waits, and those pressed meanwhile
 * follow it.
 */
export function useConversationActions(
  conversation: ConversationView | null,
  reload: () => Promise<unknown>,
) {
  const api = useMessenger()
  const { refresh } = useChatListActions()
  const { text } = useI18n()
  const { attempt, busy } = useAttempt()
  // An upload takes long, and nothing waits for it.
  const picture = useAttempt()
  const pickAvatar = usePickAvatar()
  const former = useRef<Promise<unknown>>(null)
  const leaving = useLeaveConversation()
  const { privacy, topics, channels, comments, postQueue, about, common } = text

  const isClosed = conversation !== null && isClosedChannel(conversation)
  const invites = (isClosed || conversation?.kind === 'group') && may(conversation, 'invite')
  const { primary, toggleApproval } = usePrimaryInvite(conversation?.id ?? '', invites)
  const link = linkToGive(conversation, primary)

  const listed = useListedChat(({ id }) => id === conversation?.id)
  // The list hears first of what another device has changed.
  const known = listed ?? conversation
  const muted = useMuted(known?.id ?? '', known?.muted)

  function inTurn(work: () => Promise<unknown>, words: Words) {
    const turn = Promise.resolve(former.current).then(() => attempt(work, words))
    former.current = turn
    return turn
  }

  /** Until the record is fresh its switch would send the same again. */
  const saving = (save: () => Promise<unknown>) => async () => {
    await save()
    await reload().catch(() => {})
  }

  async function change(mark: string, save: () => Promise<unknown>, title: string, done?: string) {
    if ((await inTurn(saving(save), { title, mark })) && done) notice(done)
  }

  async function removeNow({ id }: ConversationView) {
    if (!(await inTurn(() => api.deleteConversation(id), { mark: 'remove' }))) return
    void refresh()
    leaveScreensOf(id)
  }

  function actionsOn(conversation: ConversationView) {
    const { id, kind, isPublic, handle, adult, topicsOn, inFeed, commentsOff, suggestionsOn } = conversation
    const isChannel = kind === 'channel'
    return {
      async toggleMute() {
        haptics.tap()
        if (await attempt(() => toggleMuted(id, known?.muted, api.setMuted))) await reload().catch(() => {})
      },
      async changeAvatar() {
        const picked = await pickAvatar()
        if (!picked) return
        const add = () => api.addAvatar(id, picked.photo, picked.video)
        await picture.attempt(saving(add), { mark: 'avatar' })
      },
      /** Of a group: a channel has a screen for it. */
      async togglePublic() {
        const open = isPublic === true
        if (!open && !handle) return notice(privacy.needHandle, privacy.needHandleCopy)
        const done = open ? privacy.closedGroup : privacy.openedGroup
        await change('public', () => api.setConversationPublic(id, !open), privacy.failed, done)
      },
      toggleAdult: () =>
        change(
          'adult',
          () => api.setConversationAdult(id, !adult),
          privacy.failed,
          adult ? privacy.adultCleared : privacy.adultSet,
        ),
      toggleTopics: () => change('topics', () => api.setTopics(id, !topicsOn), topics.failed),
      toggleFeed() {
        const shown = inFeed !== false
        const done = shown ? privacy.feedHidden : privacy.feedShown
        return change('feed', () => api.setChannelInFeed(id, !shown), privacy.failed, done)
      },
      async setLanguage(code: string) {
        if (code !== conversation.language)
          await change('language', () => api.setChannelLanguage(id, code), channels.languageFailed)
      },
      toggleComments: () =>
        change('comments', () => api.setChannelComments(id, !commentsOff), comments.toggleFailed),
      toggleSuggestions: () =>
        change('suggestions', () => api.setChannelSuggestions(id, !suggestionsOn), postQueue.failed),
      unsubscribe: () => leaving.unsubscribe(conversation),
      leaveGroup: () => leaving.leaveGroup(conversation),
      /** For everybody in it. */
      remove() {
        const label = isChannel ? channels.deleteChannel : about.deleteGroup
        const copy = isChannel ? channels.deleteChannelAsk : about.deleteGroupAsk
        const confirm = { label, danger: true, onPress: () => void removeNow(conversation) }
        askConfirm(label, copy, confirm, common.cancel)
      },
    }
  }

  return {
    link,
    /** Whether whoever opens the link is invited; else it only leads there. */
    isInvite: link !== '' && link !== conversationLink(conversation),
    /** The standing invite of a private channel, for those who manage it. */
    primary: isClosed ? primary : null,
    muted,
    busy: busy ?? picture.busy,
    copyLink: () => void (link && copyLink(link, text.invite.copied)),
    share: () => void (link && shareLink(link, text.invite.copied)),
    toggleApproval,
    /** Null until the conversation is known. */
    on: conversation && actionsOn(conversation),
  }
}

export type ConversationActions = ReturnType<typeof useConversationActions>
