import { pause } from '@/lib/timers'

const TRIES = 5
const STEP_MS = 100

/** Windows lets nobody rename a new file while a virus scanner reads it. */
export async function onceFree<T>(act: () => T): Promise<Awaited<T>> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await act()
    } catch (error) {
      const held = /^(EACCES|EBUSY|EPERM)$/.test((error as NodeJS.ErrnoException).code ?? '')
      if (!held || tries === TRIES) throw error
    }
    await pause(STEP_MS * 2 ** tries)
  }
}
