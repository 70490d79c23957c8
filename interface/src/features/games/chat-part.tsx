/*
 * Adds games to a chat: messages of kind game are drawn as a card, and the attach rows gain one
 * that opens /g with the chat's id. Card reads all it needs from the link in the message body, and
 * the card's code is loaded only when one is first drawn.
 */
import { parseGameLink } from '@/lib/links/game-link'
import type { SessionGame } from '@/lib/messenger/areas/games'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { canDo } from '@/lib/messenger/not-ready'
import { router } from '@/router/router'
import { chatPart } from '@/ui/chat/parts'
import { lazyView } from '@/ui/kit/lazy-view'
import type { BodyProps } from '@/ui/message/kinds'
import { SCORE_CARD, SESSION_CARD, sessionCardHeight } from './cards/places'

const ScoreCard = lazyView(async () => (await import('./cards/ScoreCard')).ScoreCard)
const SessionCard = lazyView(async () => (await import('./cards/SessionCard')).SessionCard)

function Card({ message, sizes, filled }: BodyProps) {
  // The assertion demands a body that holds a game link; a link without a score counts as 0.
  const { game, id, score = 0 } = parseGameLink(message.body)!
  const kind = game as SessionGame
  // An id in the link means a game of two, whose height depends on its kind; without one it is a
  // score.
  const [wide, height] = id ? [SESSION_CARD, sessionCardHeight(kind)] : [SCORE_CARD.width, SCORE_CARD.height]
  return (
    <div style={{ width: Math.min(wide, sizes.content - 16), height }}>
      {id ? <SessionCard id={id} kind={kind} mine={filled} /> : <ScoreCard score={score} mine={filled} />}
    </div>
  )
}

export const part = chatPart({
  attachRows(body) {
    const { conversation, canCompose } = body.now()
    const offers =
      conversation &&
      conversation.kind !== 'channel' &&
      !isSavedChat(conversation) &&
      canCompose &&
      canDo(body.api(), 'startGame')
    return offers ? { games: () => router.push({ pathname: '/g', params: { chat: conversation.id } }) } : {}
  },
  kinds: { game: Card },
})
