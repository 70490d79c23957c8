/*
 * Builds the links to games and posts them in a chat. inviteToGame starts the game first, since
 * the link needs its id, then hands the words to tellChat.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { deliverGameResult } from '@/lib/chat-feed/game-results'
import { config } from '@/lib/config'
import { initialState } from '@/lib/games/initial'
import type { MessengerApi } from '@/lib/messenger/api'
import type { SessionGame } from '@/lib/messenger/areas/games'
import { stripBidi } from '@/lib/text/safety'

const GAME_HOST = `https://${config.appHost}`

/**
 * The score goes in as a whole number from 0 up: 12.7 becomes 12 and -3 becomes 0.
 */
export const gameLink = (game: string, score: number) =>
  `${GAME_HOST}/g/${game}?s=${Math.max(0, Math.floor(score))}`

export const sessionLink = (kind: SessionGame, id: string) => `${GAME_HOST}/g/${kind}?id=${id}`

/** Says it in the chat, through the chat itself while that is open. */
export async function tellChat(api: MessengerApi, conversationId: string, words: string) {
  // Both ways get the same stripped line. The api sends only if the open chat did not take it, so
  // it isn't posted twice.
  const line = stripBidi(words)
  if (!deliverGameResult(conversationId, line)) await api.sendMessage(conversationId, line)
}

/** Starts a game, posts its invitation and answers its id. */
export async function inviteToGame(
  api: MessengerApi,
  { games }: UiDictionary,
  conversationId: string,
  kind: SessionGame,
): Promise<string> {
  const id = await api.startGame(conversationId, kind, initialState(kind))
  await tellChat(api, conversationId, `${games.invites[kind]} ${sessionLink(kind, id)}`)
  return id
}
