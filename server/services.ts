// Services outside that the server asks for what it can't do itself.

const patienceMs = 50_000

/** Why a service gave no answer: `busy` may pass in a minute, `away` takes longer, `refused` stays. */
export class ServiceError extends Error {
  constructor(readonly why: 'busy' | 'away' | 'refused') {
    super(`The service is ${why}`)
  }
}

export async function askService(
  url: string,
  type: string,
  body: string | Buffer,
  stopping?: AbortSignal,
): Promise<unknown> {
  const patience = AbortSignal.timeout(patienceMs)
  const answer = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': type },
    body: typeof body === 'string' ? body : new Uint8Array(body),
    signal: stopping ? AbortSignal.any([patience, stopping]) : patience,
    redirect: 'error',
  }).catch(() => null)
  if (answer?.ok) return answer.json().catch(() => null)
  throw new ServiceError(
    answer?.status === 429 ? 'busy' : !answer || answer.status >= 500 ? 'away' : 'refused',
  )
}
