import { placeToCut } from './cut'

function cutLine(line: string, limit: number): string[] {
  const pieces: string[] = []
  for (let rest = line; ; ) {
    const end = placeToCut(rest, limit)
    pieces.push(rest.slice(0, end))
    rest = rest.slice(end)
    if (!rest) return pieces
  }
}

/** A text as messages that aren't too long, each of whole lines where it can be. */
export function splitText(text: string, limit: number): string[] {
  const messages: string[] = []
  let message = ''
  for (const piece of text.split('\n').flatMap(line => cutLine(line, limit))) {
    if (message && message.length + 1 + piece.length > limit) {
      messages.push(message)
      message = piece
    } else message = message ? `${message}\n${piece}` : piece
  }
  return message.trim() ? [...messages, message] : messages
}
