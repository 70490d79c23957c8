import type { Request } from './web'

/** They do so at once; whoever asks later means it. */
const REMEMBERED_MS = 2000

/**
 * Browsers repeat a request by themselves when its line breaks before the answer. What was asked for is then done
 * once: the second one gets the first one's answer.
 */
export function lostAnswers<Answer>() {
  const lost = new Map<string, Promise<Answer>>()

  return function once(asked: string, { gone }: Request, work: () => Promise<Answer>): Promise<Answer> {
    const answer = lost.get(asked) ?? work()
    lost.delete(asked)
    gone.addEventListener('abort', () => {
      if (gone.reason !== 'lost') return
      lost.set(asked, answer)
      setTimeout(() => lost.get(asked) === answer && lost.delete(asked), REMEMBERED_MS).unref()
    })
    return answer
  }
}
