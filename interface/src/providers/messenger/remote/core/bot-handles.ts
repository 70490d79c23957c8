const handles = new Map<string, string>()

/** For messages that were sent through a bot. */
export const knownBotHandle = (botId: string): string | undefined => handles.get(botId)

export function rememberBotHandle(botId: string, handle: string) {
  if (handle) handles.set(botId, handle)
}
