import type { Areas } from '@/lib/messenger/api'
import { notReadyAreas } from '@/lib/messenger/not-ready'

type Operations = Record<string, (...args: unknown[]) => unknown>

/**
 * An area that the list of chats doesn't need: its module loads with its first use. It has every operation, as
 * screens ask at once what there is. `before` runs ahead of each.
 */
export function late<Name extends keyof Areas>(
  name: Name,
  load: () => Promise<Partial<Areas[Name]>>,
  before = () => {},
): Areas[Name] {
  let loading: Promise<Operations> | undefined

  async function run(operation: string, args: unknown[]) {
    loading ??= load()
      .then(built => ({ ...notReadyAreas[name], ...built }) as unknown as Operations)
      .catch(error => {
        loading = undefined
        throw error
      })
    const area = await loading
    before()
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

  const operations = Object.keys(notReadyAreas[name]).map(operation => {
    const start = operation.startsWith('watch') ? watch : run
    return [operation, (...args: unknown[]) => start(operation, args)]
  })
  return Object.fromEntries(operations)
}
