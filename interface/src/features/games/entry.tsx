import { lazyScreen } from '@/ui/kit/lazy-view'
import { Loading } from '@/ui/kit/states'

// Games: five for two people of a chat, and heart pong for a spare minute. A game of two is a record that both follow
// (`useGameSession`), and of two records the higher version counts; its invitation is a message, whose card shows the
// board (`chat-part`). The mover's page applies a board's rules, so whatever arrives goes through `readGameState`
// first. Durak is dealt and judged by the server, with the same `lib/games/durak`.

/** What can be played; with a chat in the address, also against the people there. */
export const GamesScreen = lazyScreen(async () => (await import('./GamesScreen')).GamesScreen, Loading)

/** One game, as its address names it. */
export const GameScreen = lazyScreen(async () => (await import('./GameScreen')).GameScreen, Loading)
