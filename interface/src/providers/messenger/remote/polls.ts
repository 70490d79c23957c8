/*
 * Reads polls from the backend and offers what can be done with them: creating, voting,
 * retracting, closing, naming the voters and watching. Full poll states pass through pollOf, which
 * accepts untrusted data and gives null where the basics are missing. Bulk reading goes through
 * readPolls, which depends on the shared flags.pollStates: a backend without the function switches
 * it off, and a poll created successfully switches it on again. Live updates carry changed numbers
 * rather than a whole Poll.
 */
import type { BackendClient } from '@/lib/backend/client'
import { inChunks } from '@/lib/chunks'
import type { PollsApi, PollVoter } from '@/lib/messenger/areas/polls'
import type { Poll } from '@/lib/messenger/records/message'
import { asText, isPlain, listOf } from '@/lib/messenger/untrusted'
import { serverNowIso } from '@/lib/server-time'
import { answerOf } from './core/answer'
import { avatarUrl } from './core/avatars'
import { flags } from './core/flags'
import { openLive, type Row } from './core/live'
import { missingFunction } from './core/refusals'
import type { Remote } from './core/remote'
import { toMessageView } from './message/records'

const AT_ONCE = 200

/**
 * An entry that is no number becomes 0 instead of being dropped, so the positions still match the
 * options: ['3', 'x', 2] gives [3, 0, 2].
 */
const numbersOf = (value: unknown) => listOf(value).map(each => Number(each) || 0)

/** The languages in which the poll is whole. */
function translationsOf(value: unknown, options: number): Poll['translations'] {
  const whole = Object.entries(isPlain(value) ? value : {}).flatMap(([language, words]) => {
    if (!isPlain(words) || typeof words.question !== 'string') return []
    const texts = listOf(words.options).filter(option => typeof option === 'string')
    // Both lengths have to match. For two options, ['Yes', 7, 'No'] filters down to two texts, but
    // the raw list has three entries, so the language is left out rather than shown with shifted
    // options.
    const fits = texts.length === options && listOf(words.options).length === options
    return fits ? [[language, { question: words.question, options: texts }]] : []
  })
  return whole.length ? Object.fromEntries(whole) : undefined
}

/** Null: nothing that a screen could show. */
export function pollOf(state: unknown): Poll | null {
  // Only the id and the list of options are indispensable; the other fields fall back to a
  // default.
  if (!isPlain(state) || typeof state.id !== 'string' || !Array.isArray(state.options)) return null
  const options = state.options.map(String)
  // The type test on correct keeps option 0, which a truthiness test would lose. A mine that is no
  // list stays null, distinct from an empty list of choices.
  return {
    id: state.id,
    question: asText(state.question),
    options,
    anonymous: Boolean(state.anonymous),
    multiple: Boolean(state.multiple),
    quiz: Boolean(state.quiz),
    correct: typeof state.correct === 'number' ? state.correct : null,
    closed: Boolean(state.closed),
    counts: numbersOf(state.counts),
    voters: Number(state.voters) || 0,
    mine: Array.isArray(state.mine) ? numbersOf(state.mine) : null,
    authorId: asText(state.author) || null,
    translations: translationsOf(state.translations, options.length),
  }
}

/** By message id. What can't be read is left out. */
export async function readPolls(
  db: BackendClient,
  messageIds: readonly string[],
): Promise<Map<string, Poll>> {
  const polls = new Map<string, Poll>()
  // With the flag off the loop gets an empty list, so no request is sent and the map comes back
  // empty.
  for (const p_messages of flags.pollStates ? inChunks(messageIds, AT_ONCE) : []) {
    const { data, error } = await db.rpc('poll_states', { p_messages })
    if (missingFunction(error)) flags.pollStates = false
    // Any error ends the reading without being thrown; polls found in earlier chunks are still
    // returned.
    if (error) break
    for (const poll of listOf(data).map(pollOf)) if (poll) polls.set(poll.id, poll)
  }
  return polls
}

export function polls(remote: Remote) {
  const { db, me } = remote

  async function change(name: string, given: object): Promise<Poll> {
    // The reply to a change is expected to be the new poll state. If it can't be read this throws,
    // although the backend may already have carried out the change.
    const poll = pollOf(await answerOf(db.rpc(name, given)))
    if (!poll) throw new Error('poll_state')
    return poll
  }

  const voterOf = (row: Row): PollVoter => ({
    userId: String(row.user_id),
    name: row.display_name ?? '',
    avatarColor: row.avatar_color ?? '#55A585',
    avatarUrl: avatarUrl(db, row.avatar_path),
    choices: numbersOf(row.choices),
  })

  return {
    async createPoll(
      conversationId,
      { question, options, anonymous, multiple, correct },
      replyToId,
      topicId,
    ) {
      const id = await answerOf(
        db.rpc('create_poll', {
          p_conversation: conversationId,
          p_question: question,
          p_options: options,
          p_anonymous: anonymous,
          p_multiple: multiple,
          p_correct: correct,
          p_reply_to: replyToId ?? null,
          p_topic: topicId ?? null,
        }),
      )
      // Has to come before readPolls, which would otherwise skip the request if an earlier failure
      // had turned the flag off.
      flags.pollStates = true
      const [states, { data: row }] = await Promise.all([
        readPolls(db, [id]),
        db.from('messages').select('created_at, body').eq('id', id).maybeSingle(),
      ])
      // The poll exists by now, so a message row that could not be read is replaced by the
      // question and the server time instead of failing the call.
      const message = {
        id,
        body: row?.body ?? `📊 ${question}`,
        sender_id: me.id,
        created_at: row?.created_at ?? serverNowIso(),
        reply_to: replyToId,
        topic_id: topicId,
      }
      return { ...toMessageView(remote, message), poll: states.get(id) ?? null }
    },
    pollStates: messageIds => readPolls(db, messageIds),
    votePoll: (messageId, choices) => change('vote_poll', { p_message: messageId, p_choices: choices }),
    retractPollVote: messageId => change('retract_poll_vote', { p_message: messageId }),
    closePoll: messageId => change('close_poll', { p_message: messageId }),
    pollVoters: async messageId =>
      listOf(await answerOf(db.rpc('poll_voters', { p_message: messageId }))).map(row => voterOf(row as Row)),
    watchPolls(conversationId, listener, onMissed) {
      // Columns not named here gather in own. Without a mine among them, the listener gets neither
      // mine nor correct, which is different from getting null for them.
      const hear = ({ message_id, counts, voters, closed_at, ...own }: Row) => {
        if (message_id)
          listener({
            id: message_id,
            counts: numbersOf(counts),
            voters: Number(voters) || 0,
            closed: !!closed_at,
            ...('mine' in own && { mine: own.mine && numbersOf(own.mine), correct: own.correct ?? null }),
          })
      }
      const filter = `conversation_id=eq.${conversationId}`
      return openLive(db, `polls:${conversationId}`, [{ event: 'UPDATE', table: 'polls', filter, hear }], {
        missed: onMissed,
      })
    },
  } satisfies PollsApi
}
