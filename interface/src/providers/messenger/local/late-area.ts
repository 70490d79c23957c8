import type { Areas } from '@/lib/messenger/api'
import { notReadyAreas } from '@/lib/messenger/not-ready'
import type { DemoServices } from './core/services'

type Operations = Record<string, (...args: unknown[]) => unknown>

/**
 * An area that the list of chats doesn't need: its module loads with its first use. It has every operation, as
 * screens ask at once what there is.
 */
export const lateArea =
  <Name extends keyof Areas>(name: Name, load: () => Promise<(services: DemoServices) => Areas[Name]>) =>
  (services: DemoServices): Areas[Name] => {
    let loading: Promise<Operations> | undefined

    async function build() {
      const make = await load()
      // Its timers would run on beside those of the next object.
      if (services.timers.ended()) throw new Error('not_ready')
      return make(services) as unknown as Operations
    }

    async function run(operation: string, args: unknown[]) {
      loading ??= build().catch(error => {
        loading = undefined
        throw error
      })
      const area = await loading
      services.takeOthers()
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

    const late = Object.keys(notReadyAreas[name]).map(operation => {
      const start = operation.startsWith('watch') ? watch : run
      return [operation, (...args: unknown[]) => start(operation, args)]
    })
    return Object.fromEntries(late)
  }
