import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { Bot } from '@/lib/messenger/areas/bots'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'

const bots = createFollowed<Bot[]>({ ask: api => api.myBots() })

/** My own bots, asked anew with each return to the screen. */
export const useMyBots = (on = true) => useFollowed(bots, '', on)

const tokens = new Map<string, string>()
onAccountLeft(() => tokens.clear())

// A token is shown after it was issued and stored nowhere: a reload forgets it.
export const keepToken = (botId: string, token: string) => void tokens.set(botId, token)
export const freshToken = (botId: string): string | null => tokens.get(botId) ?? null
export const dropToken = (botId: string) => void tokens.delete(botId)
