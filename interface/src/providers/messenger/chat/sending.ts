import { commitDrafts } from '@/lib/drafts/texts'
import { storeUnsentText } from '@/lib/drafts/unsent-texts'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { PollDraft, PollUpdate } from '@/lib/messenger/areas/polls'
import { changeMessage } from '@/lib/messenger/chat-merge'
import { newUuid } from '@/lib/messenger/ids'
import type { Poll } from '@/lib/messenger/records/message'
import { DRAFT_SEND_IDS, UNSENT } from '@/lib/messenger/send-queue'
import { sameValue } from '@/lib/same-value'
import { playSent } from '@/lib/sounds'
import { refreshConversation } from './conversation'
import type { Outbox } from './outbox'
import type { Room } from './room'
import { tellTooMany } from './send-errors'
import type { ChatOperations } from './session'
import { sendText } from './texts'
import { askInTurn, heldApi } from './turns'
import { gotLost } from './withdrawals'

/** Stickers whose answer was lost, by chat, with their message's id: pressed again, they are there once. */
const lostStickers = new Map<string, string>()
onAccountLeft(() => lostStickers.clear())

/** Texts, stickers and polls: they reach the server one after another, in the order they were written. */
export function createTextSending(room: Room, outbox: Outbox) {
  const { chatId } = room

  const send: ChatOperations['send'] = async (
    text,
    replyToId = null,
    quote = null,
    effect = null,
    clientId = newUuid(),
    stickers = [],
  ) => {
    const body = text.trim()
    if (!body) return
    const draft = outbox.show({
      body,
      replyToId,
      replyQuote: (replyToId && quote?.trim()) || null,
      effect,
      ...(stickers.length > 0 && { stickers }),
    })
    DRAFT_SEND_IDS.set(draft.id, clientId)
    if (room.around.api.mode === 'online')
      storeUnsentText({ chatKey: outbox.placeOf(draft.id), clientId, message: draft })
    // If the app ended now, the words would stand in the field as well.
    commitDrafts()
    playSent()
    const api = heldApi(room)
    try {
      await sendText(draft.id, chatId, api)
    } catch (error) {
      // Perhaps the other account is gone, or one may no longer write here.
      if (!tellTooMany(error, room.around) && !gotLost(error)) void refreshConversation(room).catch(() => {})
    }
  }

  const sendSticker: ChatOperations['sendSticker'] = async (stickerId, replyToId = null) => {
    const pressed = `${chatId} ${stickerId}`
    const lost = lostStickers.get(pressed)
    lostStickers.delete(pressed)
    const hasCome = room.now().messages.some(({ id }) => id === lost)
    const clientId = lost && !hasCome ? lost : newUuid()
    const draft = outbox.show({ body: stickerId, sticker: true, replyToId })
    DRAFT_SEND_IDS.set(draft.id, clientId)
    playSent()
    try {
      outbox.replace(
        draft,
        await askInTurn(room, chatId, async api => {
          if (!UNSENT.has(draft.id)) throw new Error('withdrawn')
          return api.sendSticker(chatId, stickerId, replyToId, outbox.topicOf(draft), clientId)
        }),
        room.around.api,
      )
    } catch (error) {
      // Or it has come by another way than the answer.
      const isGone = !UNSENT.has(draft.id)
      outbox.drop(draft.id)
      if (isGone) return
      if (gotLost(error)) lostStickers.set(pressed, clientId)
      throw error
    } finally {
      DRAFT_SEND_IDS.delete(draft.id)
    }
  }

  const showPoll = (messageId: string, poll: Poll) =>
    room.change(shown => changeMessage(shown, messageId, () => ({ poll })))

  async function sendPoll(draft: PollDraft, replyToId: string | null = null) {
    const sent = await askInTurn(room, chatId, api =>
      api.createPoll(chatId, draft, replyToId, room.topicFor(replyToId)),
    )
    playSent()
    outbox.showSent(sent)
    if (sent.poll) showPoll(sent.id, sent.poll)
  }

  /** Others may have voted since the server answered. Its own live change says from when on what is heard is newer. */
  async function changePoll(
    messageId: string,
    ask: (api: MessengerApi) => Promise<Poll>,
    isDone: (poll: Poll) => boolean,
  ) {
    const heard: PollUpdate[] = []
    const stop = room.polled.on(update => {
      if (update.id === messageId) heard.push(update)
    })
    try {
      const { api } = room.around
      const answer = await ask(api).catch(async error => {
        // A quiz takes no second vote, so it is looked for.
        const poll = gotLost(error) && (await api.pollStates([messageId]).catch(() => null))?.get(messageId)
        if (poll && isDone(poll)) return poll
        throw error
      })
      const isEcho = ({ counts, closed }: PollUpdate) =>
        sameValue(counts, answer.counts) && closed === answer.closed
      showPoll(messageId, heard.some(isEcho) ? { ...answer, ...heard.at(-1) } : answer)
    } finally {
      stop()
    }
  }

  return {
    send,
    sendSticker,
    sendPoll,
    votePoll: (messageId: string, choices: number[]) =>
      changePoll(
        messageId,
        api => api.votePoll(messageId, choices),
        ({ mine }) => sameValue(mine, choices.toSorted()),
      ),
    retractPollVote: (messageId: string) =>
      changePoll(
        messageId,
        api => api.retractPollVote(messageId),
        ({ mine }) => mine === null,
      ),
    closePoll: (messageId: string) =>
      changePoll(
        messageId,
        api => api.closePoll(messageId),
        ({ closed }) => closed,
      ),
  }
}
