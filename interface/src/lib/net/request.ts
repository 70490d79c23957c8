type Options = RequestInit & { timeout?: number }

/** `AbortSignal.any`, which browsers from before 2024 lack. */
function either(...signals: AbortSignal[]): AbortSignal {
  const both = new AbortController()
  for (const signal of signals) {
    if (signal.aborted) both.abort(signal.reason)
    signal.addEventListener('abort', () => both.abort(signal.reason), { signal: both.signal })
  }
  return both.signal
}

/** The page's one way to the network: a request always ends, also when the line hangs. */
export function request(address: RequestInfo | URL, { timeout = 30_000, signal, ...options }: Options = {}) {
  const limit = AbortSignal.timeout(timeout)
  return fetch(address, { ...options, signal: signal ? either(signal, limit) : limit })
}
