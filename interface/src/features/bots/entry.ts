import { lazyScreen } from '@/ui/kit/lazy-view'
import { botInfoOf, forgetBot } from './known'
import { useMyBots } from './manage/my-bots'

// Programs that take part in chats. What a bot sends is shown by `ui/message` and the composer; here is what one does
// with it (`chat/`), and the bots that one makes oneself (`manage/`). Bots answer when they like: `waitForBot` asks
// until they do or nobody wants the answer any more. What a chat knows of its bots is one `chatBotsOf`; `forgetBot`
// makes open chats ask anew. A bot's token lives in memory alone.

export { botInfoOf, forgetBot, useMyBots }

/** The route `bots`. */
export const BotsScreen = lazyScreen(async () => (await import('./manage/BotsScreen')).BotsScreen)

/** The route `bots/[id]`. */
export const BotScreen = lazyScreen(async () => (await import('./manage/BotScreen')).BotScreen)
