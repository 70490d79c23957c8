import { config } from '@/lib/config'
import type { GameLinkRef } from './own-route'

/** No invitation is longer, and no long text has to be searched. */
const LONGEST = 300
const GAME_HOST = config.appHost.replaceAll('.', '\\.')
const LINK = new RegExp(
  `(?:https?://)?${GAME_HOST}/g/(pong|ttt|four|checkers|chess|durak)\\?(s|id)=([a-z\\d-]{1,64})(?![a-z\\d&-])`,
  'i',
)

/** The result or the invitation that a message brings, wherever in its text. */
export function parseGameLink(body?: string | null): GameLinkRef | null {
  const found = body && body.length <= LONGEST && LINK.exec(body)
  if (!found) return null
  const [game, key, value = ''] = [found[1]!.toLowerCase(), found[2]!.toLowerCase(), found[3]]
  if (game === 'pong') return key === 's' && /^\d{1,5}$/.test(value) ? { game, score: Number(value) } : null
  return key === 'id' && value.length >= 6 ? { game, id: value } : null
}
