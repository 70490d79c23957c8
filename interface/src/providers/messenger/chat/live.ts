/*
 * Puts what the server tells of one chat into the room: messages, reactions, reads, polls and
 * typing, until the returned function stops all of it. Each handler goes through `mine`, which
 * checks the account anew at each call. A new message goes through `arrive`, which also hands back
 * to `followPoll` the votes that came before it. Gaps aren't filled here: joining runs the
 * catch-up, and a resync or an import is passed to the callbacks.
 */
import { accountScope } from '@/lib/messenger/account-scope'
import type { PollUpdate } from '@/lib/messenger/areas/polls'
import { chatDiag, diagIds } from '@/lib/messenger/chat-diag'
import { addMessages, changeMessage } from '@/lib/messenger/chat-merge'
import { applyReaction, reactionKey, withOwnReaction } from '@/lib/messenger/message-list'
import { laterOf } from '@/lib/messenger/message-order'
import type { MessageView, Poll } from '@/lib/messenger/records/message'
import { takeDraft } from '@/lib/messenger/send-queue'
import { sameValue } from '@/lib/same-value'
import { passedSince } from '@/lib/timers'
import { noteArrival } from './arrival'
import type { CatchUp } from './catch-up'
import type { HearChanges } from './changes'
import { noteSeen } from './conversation'
import type { ReadMarks } from './read-marks'
import type { Room } from './room'
import { arriveBelow } from './stretch'

const ECHO_MS = 5000

type Follow = {
  catchUp: CatchUp
  hear: HearChanges
  /** Reactions and votes may have come before a channel heard them. */
  missed: () => void
  resync: () => void
  readAnew: () => void
}

/** Takes in what changes in the chat by itself, for as long as one load of its history lasts. */
export function listen(
  room: Room,
  reads: ReadMarks,
  { catchUp, hear, missed, resync, readAnew }: Follow,
): () => void {
  const { chatId, topic } = room
  const { api, me } = room.around
  const stillMine = accountScope(api)
  const mine =
    <Args extends unknown[]>(hear: (...args: Args) => void) =>
    (...args: Args) => {
      if (stillMine()) hear(...args)
    }

  /** Votes may be heard before their poll: its message needs more to be shown. */
  const earlyVotes = new Map<string, PollUpdate>()

  function arrive(message: MessageView) {
    // An undefined topic lets messages of every topic in, while null lets in only those without
    // one.
    if (topic !== undefined && (message.topicId ?? null) !== topic) return
    chatDiag('rt:insert', chatId, { m: diagIds([message]) })
    // Asked before the list changes, or the message would be found there and no arrival noted.
    const isNew = !room.below.has(message.id) && !room.now().messages.some(({ id }) => id === message.id)
    // The list ends before the newest messages here, so adding this one at its end would hide the
    // gap.
    if (room.now().hasNewer) {
      if (message.mine) takeDraft(message)
      else arriveBelow(room, message)
    } else room.change((shown, hasOlder) => addMessages(shown, [message], { hasOlder, findDraft: takeDraft }))
    // Taken out before `followPoll` runs, which puts them back at once if the message still isn't
    // in the list. Deleting afterwards would lose them.
    const votes = earlyVotes.get(message.id)
    earlyVotes.delete(message.id)
    if (votes) void followPoll(votes)
    if (isNew && !message.mine) noteArrival(room, reads)
    noteSeen(room, message)
  }

  /** What each person was last heard to have done: a link that repeats itself counts once. */
  const reactions = new Map<string, boolean>()

  function setPoll(messageId: string, fields: Partial<Poll>) {
    room.change(shown =>
      changeMessage(shown, messageId, ({ poll }) => (poll ? { poll: { ...poll, ...fields } } : {})),
    )
  }

  async function followPoll(update: PollUpdate) {
    const { id, ...fields } = update
    room.polled.emit(update)
    // `poll` stays as it was before the update, so the check below can tell that the quiz has
    // closed just now. The same news heard again finds `poll.closed` set and asks for nothing.
    const message = room.now().messages.find(each => each.id === id)
    const poll = message?.poll
    if (message) setPoll(id, fields)
    else earlyVotes.set(id, { ...earlyVotes.get(id), ...update })
    if (!fields.closed || !poll?.quiz || poll.closed || poll.correct !== null) return
    const polls = await api.pollStates([id]).catch(() => new Map<string, Poll>())
    if (!stillMine()) return
    for (const [messageId, revealed] of polls) setPoll(messageId, revealed)
  }

  const stops = [
    api.watchMessages(
      chatId,
      mine(arrive),
      mine(patch => hear([patch])),
      mine(({ messageId, userId, added, ...reaction }) => {
        // With no time noted, 0 counts as long ago and the reaction is taken in. One given 2000 ms
        // ago is under `ECHO_MS` and is left out.
        if (userId === me) {
          // Given in the feed, in another tab or on another device.
          if (passedSince(room.reactedAt.get(messageId) ?? 0) < ECHO_MS) return
          const react = (message: MessageView) => withOwnReaction(message.reactions, reaction, added)
          return room.change(shown => changeMessage(shown, messageId, react))
        }
        // Of add, add, remove only the first and third get through. A first removal does too, as
        // nothing noted yet equals neither true nor false.
        const key = `${messageId} ${userId} ${reactionKey(reaction)}`
        if (reactions.get(key) === added) return
        reactions.set(key, added)
        room.change(shown =>
          changeMessage(shown, messageId, message => ({
            reactions: applyReaction(message.reactions, reaction, added, false),
          })),
        )
      }),
      mine(readAt => {
        // The list is handed back unchanged: the call is there for `heardRead`, which is therefore
        // set first.
        room.heardRead = laterOf(room.heardRead, readAt)
        room.change(shown => shown)
      }),
      mine(why => {
        chatDiag('rt:resync', chatId, { why })
        if (why === 'imported') readAnew()
        else resync()
      }),
      mine(late => {
        chatDiag('rt:joined', chatId, { late })
        void catchUp.run()
        if (late) missed()
      }),
    ),
    api.watchPolls(chatId, mine(followPoll), mine(missed)),
    api.watchTyping(
      chatId,
      mine(typing => {
        if (!sameValue(room.now().typing, typing)) room.set({ typing })
      }),
      topic,
    ),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
