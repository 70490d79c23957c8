/*
 * Runs polls in the local demo: creating them, taking my votes, letting other members vote on
 * timers and reporting the results. My votes, the others' and closing all go through one function,
 * which edits the stored message, persists it and then tells watchers. The counts are kept as
 * running totals in the poll. Who chose what is held separately in memory, where a voter is known
 * by the order of voting.
 */
import { createEmitter } from '@/lib/emitter'
import type { PollsApi, PollUpdate, PollVoter } from '@/lib/messenger/areas/polls'
import type { Poll } from '@/lib/messenger/records/message'
import { type DemoPoll, ME, type StoredMessage } from './core/records'
import { type DemoServices, myMessage } from './core/services'
import { pollViewOf } from './core/views'

const MOST_OPTIONS = 10
const MOST_VOTERS = 4
const FIRST_VOTE_MS = 2200
const NEXT_VOTE_MS = 1700

/**
 * A message on which find has already confirmed a poll, so the field is no longer optional.
 */
type PollMessage = StoredMessage & { poll: DemoPoll }

const distinct = (choices: number[]) => [...new Set(choices)]

/** The votes after one voter's choice has changed; null: no vote. */
function recount({ counts, voters }: DemoPoll, before: number[] | null, after: number[] | null) {
  // Gives 1 if the option was chosen and 0 if not or if there is no vote. Moving a vote from [1]
  // to [3] turns counts [1, 2, 0, 0] into [1, 1, 0, 1], while 3 voters become 3 - 1 + 1 = 3.
  const votes = (choices: number[] | null, option: number) => Number(choices?.includes(option) ?? false)
  return {
    counts: counts.map((count, option) => count - votes(before, option) + votes(after, option)),
    voters: voters - Number(before !== null) + Number(after !== null),
  }
}

export function polls(services: DemoServices) {
  const { messages, profile, timers } = services
  // The conversation id serves only to pick the right watchers and is taken off before a listener
  // is called.
  const changed = createEmitter<PollUpdate & { conversationId: string }>()
  /** What the others have chosen, by poll, in the order in which they voted. */
  const others = new Map<string, number[][]>()

  // A deleted message counts as having no poll. Use this where absence is normal, and pollOf where
  // it must be an error.
  function find(messageId: string): PollMessage | undefined {
    const message = messages.find(messageId)
    return message?.poll && !message.deleted ? (message as PollMessage) : undefined
  }

  function pollOf(messageId: string): PollMessage {
    const message = find(messageId)
    if (!message) throw new Error('VE006')
    return message
  }

  const viewOf = ({ id, poll, senderId }: PollMessage): Poll => pollViewOf(id, poll, senderId)

  /** Stores the changed poll and tells open chats. */
  function change({ id, conversationId, poll }: PollMessage, part: Partial<DemoPoll>): Poll {
    messages.edit(id, { poll: { ...poll, ...part } })
    services.persist()
    // Reads the poll again because the message passed in may still hold the values from before the
    // edit. Listeners get a copy of the counts, so they cannot alter the stored ones.
    const { counts, voters, closed } = pollOf(id).poll
    changed.emit({ id, conversationId, counts: [...counts], voters, closed })
    return viewOf(pollOf(id))
  }

  // My earlier vote is taken off in the same step as the new one is added; null only takes it off.
  const vote = (message: PollMessage, mine: number[] | null) =>
    change(message, { mine, ...recount(message.poll, message.poll.mine, mine) })

  // The order of members matters: pollVoters matches it by index with the recorded choices.
  function othersOf(conversationId: string): string[] {
    const members = services.conversationOf(conversationId)?.memberIds ?? []
    return members.filter(id => id !== ME)
  }

  function letOthersVote(messageId: string, conversationId: string) {
    othersOf(conversationId)
      .slice(0, MOST_VOTERS)
      .forEach((_, voter) => {
        // Up to four votes arrive, 2200, 3900, 5600 and 7300 ms after the poll is made.
        timers.later(FIRST_VOTE_MS + NEXT_VOTE_MS * voter, () => {
          // The poll is looked up anew when the timer fires, since it may have been deleted,
          // closed or voted on meanwhile.
          const message = find(messageId)
          if (!message || message.poll.closed) return
          const { question, options, multiple } = message.poll
          // The remainder keeps the pick within the options and the same for the same poll. With
          // three options, 3 * k adds nothing, so both picks of a multiple poll coincide and
          // distinct leaves one.
          const pick = (k: number) => (7 * voter + 3 * k + question.length) % options.length
          const choices = distinct(multiple ? [pick(1), pick(2)] : [pick(1)])
          others.set(messageId, [...(others.get(messageId) ?? []), choices])
          change(message, recount(message.poll, null, choices))
        })
      })
  }

  return {
    async createPoll(conversationId, draft, replyToId = null, topicId = null) {
      services.topicGate(conversationId, topicId)
      const question = draft.question.trim()
      // Blank options go before the limits are checked, so two to ten filled ones are needed.
      const options = draft.options.map(option => option.trim()).filter(Boolean)
      if (!question || options.length < 2 || options.length > MOST_OPTIONS) throw new Error('VE060')
      // Compared with null because 0 is a valid index of the correct option. A quiz takes one
      // answer even if the draft allows several.
      const quiz = draft.correct !== null
      const poll: DemoPoll = {
        question,
        options,
        anonymous: draft.anonymous,
        multiple: draft.multiple && !quiz,
        quiz,
        correct: draft.correct,
        closed: false,
        counts: options.map(() => 0),
        voters: 0,
        mine: null,
      }
      const view = services.add(
        myMessage({ conversationId, body: `📊 ${question}`, replyToId, topicId, poll }),
      )
      // Comes after the message is added, as the timers need its id.
      letOthersVote(view.id, conversationId)
      return view
    },
    async pollStates(messageIds) {
      // Ids without a living poll are left out of the map instead of failing the whole request.
      const found = messageIds.map(find).filter(message => message !== undefined)
      return new Map(found.map(message => [message.id, viewOf(message)]))
    },
    async votePoll(messageId, choices) {
      const message = pollOf(messageId)
      const { closed, quiz, mine, multiple, options } = message.poll
      if (closed) throw new Error('VE061')
      if (quiz && mine) throw new Error('VE062')
      // With four options [1, 1, 9] becomes [1]: repeats go, and so do indexes outside the list.
      // The comparison function makes the sort numeric.
      const valid = distinct(choices)
        .filter(choice => choice in options)
        .sort((a, b) => a - b)
      if (valid.length === 0 || (valid.length > 1 && !multiple)) throw new Error('VE060')
      return vote(message, valid)
    },
    async retractPollVote(messageId) {
      const message = pollOf(messageId)
      if (message.poll.closed) throw new Error('VE061')
      if (message.poll.quiz) throw new Error('VE062')
      return vote(message, null)
    },
    closePoll: async messageId => change(pollOf(messageId), { closed: true }),
    async pollVoters(messageId) {
      const message = find(messageId)
      // An anonymous poll names nobody, not even me.
      if (!message || message.poll.anonymous) return []
      const ids = othersOf(message.conversationId)
      const voters = (others.get(messageId) ?? []).map((choices, index): PollVoter => {
        const person = services.personOf(ids[index])
        return {
          userId: ids[index] ?? `demo-${index}`,
          name: person?.displayName ?? '—',
          avatarColor: person?.avatarColor ?? '#55A585',
          choices,
        }
      })
      // My own vote comes from the poll itself and is put before the others'.
      const { mine } = message.poll
      const { displayName, avatarColor } = profile
      return mine ? [{ userId: ME, name: displayName, avatarColor, choices: mine }, ...voters] : voters
    },
    watchPolls: (conversationId, listener) =>
      changed.on(({ conversationId: chat, ...update }) => {
        if (chat === conversationId) listener(update)
      }),
  } satisfies PollsApi
}
