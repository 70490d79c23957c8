import { lostOnTheWay, type Refusal, rpcFailure } from './refusals'

type Answer = { error: Refusal | null; status: number }

/** Has the backend use uploaded files. Only a refusal removes them: a lost answer may have been a yes. */
export async function register(ask: () => PromiseLike<Answer>, remove: () => Promise<unknown>) {
  let answer = await ask()
  if (lostOnTheWay(answer)) answer = await ask()
  const { error, status } = answer
  if (!error) return
  if (!lostOnTheWay(answer)) await remove()
  throw Object.assign(rpcFailure(error), { status })
}
