/** What the text in the composer asks of a bot. */
export type BotTail = { kind: 'command'; word: string } | { kind: 'inline'; handle: string; query: string }

const COMMAND = /^\/(\w{0,32})(?:@\w{0,32})?$/
const INLINE = /^@(\w{1,32}bot) (.{0,256})$/is

export function botTailOf(text: string): BotTail | null {
  const command = COMMAND.exec(text)
  if (command) return { kind: 'command', word: command[1]!.toLowerCase() }
  const inline = INLINE.exec(text)
  return inline && { kind: 'inline', handle: inline[1]!.toLowerCase(), query: inline[2]! }
}

/** Differs when the tail asks something else. */
export function botTailKey(tail: BotTail | null): string {
  if (!tail) return ''
  return tail.kind === 'command' ? `/${tail.word}` : `@${tail.handle} ${tail.query}`
}
