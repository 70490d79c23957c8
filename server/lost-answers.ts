import { createHash } from 'node:crypto'
import type { Request } from './web'

/** They do so at once; whoever asks later means it. */
const REMEMBERED_MS = 2000
/** On a slow line the second one takes its time. It can't be another wish: each has an id of its own. */
const NAMED_MS = 60_000

/** Ours goes where proxies let one through already. */
const idOf = ({ headers }: Request) => /; request=([\w-]{8,64})$/.exec(headers['x-client-info'] ?? '')?.[1]

/**
 * Browsers repeat a request by themselves when its line breaks before the answer. What was asked for is then done
 * once: the second one gets the first one's answer.
 */
export function lostAnswers<Answer>() {
  const lost = new Map<string, Promise<Answer>>()

  return function once(wish: string, request: Request, work: () => Promise<Answer>): Promise<Answer> {
    const { gone } = request
    const id = idOf(request)
    // Not the wish itself: it may be megabytes long.
    const asked = createHash('sha256')
      .update(`${id ?? ''} ${wish}`)
      .digest('base64')
    const answer = lost.get(asked) ?? work()
    lost.delete(asked)
    gone.addEventListener('abort', () => {
      if (gone.reason !== 'lost') return
      lost.set(asked, answer)
      const forget = () => lost.get(asked) === answer && lost.delete(asked)
      setTimeout(forget, id ? NAMED_MS : REMEMBERED_MS).unref()
    })
    return answer
  }
}
