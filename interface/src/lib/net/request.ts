type Options = RequestInit & { timeout?: number }

/** The page's one way to the network: a request always ends, also when the line hangs. */
export function request(address: RequestInfo | URL, { timeout = 30_000, signal, ...options }: Options = {}) {
  const limit = AbortSignal.timeout(timeout)
  return fetch(address, { ...options, signal: signal ? AbortSignal.any([signal, limit]) : limit })
}
