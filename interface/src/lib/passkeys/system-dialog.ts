// Browsers open the dialog only shortly after a press: whatever else a change needs to know is read before it.

let open: AbortController | null = null

/** What needs the system's dialog for passkeys. There is one at a time: another one ends it, as closing it would. */
export async function withPasskeyDialog<T>(run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  endPasskeyDialog()
  const mine = new AbortController()
  open = mine
  try {
    return await run(mine.signal)
  } finally {
    if (open === mine) open = null
  }
}

export const endPasskeyDialog = () => open?.abort()
