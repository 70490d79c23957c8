/*
 * Finds shown messages that lack media or a poll and asks the server for them after growing waits.
 * `look` runs on each change of the room and starts the waits anew only if other messages are
 * lacking than before. What `ask` brings changes the room, which leads back to `look`. Returning
 * to the app asks at once and uses up no try.
 */
import { appActive, inForeground } from '@/lib/app-active'
import { accountScope } from '@/lib/messenger/account-scope'
import { changeMessage, fillMedia, isUnsent } from '@/lib/messenger/chat-merge'
import type { MessageView, Poll } from '@/lib/messenger/records/message'
import { later } from '@/lib/timers'
import type { Room } from './room'

/**
 * Five tries with 113 seconds of waiting between them; past the last, `wait` finds undefined and
 * gives up until the missing ids change.
 */
const WAITS_MS = [2000, 6000, 15_000, 30_000, 60_000]

const lacksMedia = (message: MessageView) => message.mediaMissing && !isUnsent(message)
/**
 * Null only: a message without any poll has undefined here and must not be asked for.
 */
const lacksPoll = ({ poll }: MessageView) => poll === null

/** Asks again for media that weren't stored yet when their messages came, and for polls that couldn't be read. */
export function followMissingMedia(room: Room): () => void {
  let missing = ''
  let tries = 0
  let stopWaiting = () => {}

  const idsOf = (lacks: (message: MessageView) => boolean | undefined) =>
    room.now().messages.flatMap(message => (lacks(message) ? message.id : []))

  async function ask() {
    const { api } = room.around
    const stillMine = accountScope(api)
    if (!missing || !inForeground()) return
    const [media, questions] = [idsOf(lacksMedia), idsOf(lacksPoll)]
    // Each request catches its own failure, so one that fails doesn't cost the other's answer.
    const [copies, polls] = await Promise.all([
      media.length ? api.messagesByIds(room.chatId, media).catch(() => []) : [],
      questions.length ? api.pollStates(questions).catch(() => null) : null,
    ])
    if (!stillMine()) return
    room.change(shown => fillMedia(shown, copies))
    for (const [id, poll] of polls ?? new Map<string, Poll>())
      room.change(shown => changeMessage(shown, id, message => (lacksPoll(message) ? { poll } : {})))
  }

  function wait() {
    stopWaiting()
    // If the ids changed during `ask`, `look` has already begun a wait of its own, and a second
    // one would replace it and use up a try.
    const asked = missing
    const ms = WAITS_MS[tries]
    if (!missing || ms === undefined) return
    tries += 1
    stopWaiting = later(ms, async () => {
      await ask()
      if (asked === missing && room.isOpen()) wait()
    })
  }

  function look() {
    const ids = idsOf(message => lacksMedia(message) || lacksPoll(message)).join(' ')
    if (ids === missing) return
    missing = ids
    tries = 0
    wait()
  }

  look()
  const stops = [
    room.state.subscribe(look),
    appActive.subscribe(() => {
      if (appActive.get()) void ask()
    }),
    () => stopWaiting(),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
