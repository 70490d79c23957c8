import type { Areas } from '@/lib/messenger/api'
import { notReadyAreas } from '@/lib/messenger/not-ready'

type Operations = Record<string, (...args: unknown[]) => unknown>

type Options<Name extends keyof Areas> = {
  /** What it can't do, and so must not seem to have. */
  lacks?: (keyof Areas[Name])[]
  /** Runs before each of its operations, once it is there. */
  before?: () => void
}

/**
 * An area that the list of chats doesn't need: it loads with its first use. It has its operations from the
 * beginning, as screens ask at once what there is.
 */
export function lateArea<Name extends keyof Areas>(
  name: Name,
  load: () => Promise<Partial<Areas[Name]>>,
  { lacks = [], before }: Options<Name> = {},
): Partial<Areas[Name]> {
  let loading: Promise<Operations> | undefined

  async function run(operation: string, args: unknown[]) {
    loading ??= (load() as Promise<Operations>).catch(error => {
      loading = undefined
      throw error
    })
    const area = await loading
    before?.()
    return area[operation]!(...args)
  }

  function watch(operation: string, args: unknown[]) {
    let over = false
    let stop = () => {}
    run(operation, args).then(
      end => {
        stop = end as () => void
        if (over) stop()
      },
      () => {},
    )
    return () => {
      over = true
      stop()
    }
  }

  const names = Object.keys(notReadyAreas[name]).filter(operation => !lacks.some(lack => lack === operation))
  const late = names.map(operation => {
    const start = operation.startsWith('watch') ? watch : run
    return [operation, (...args: unknown[]) => start(operation, args)]
  })
  return Object.fromEntries(late)
}
