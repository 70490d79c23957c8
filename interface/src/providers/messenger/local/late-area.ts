/*
 * Puts off building one area of the messenger: its maker arrives through load and runs with the
 * given services, unless their timers have ended in the meantime.
 */
import type { Areas } from '@/lib/messenger/api'
import { late } from '@/providers/messenger/late-area'
import type { DemoServices } from './core/services'

export const lateArea =
  <Name extends keyof Areas>(
    name: Name,
    load: () => Promise<(services: DemoServices) => Partial<Areas[Name]>>,
  ) =>
  (services: DemoServices): Areas[Name] =>
    late(
      name,
      async () => {
        const make = await load()
        // Its timers would run on beside those of the next object.
        if (services.timers.ended()) throw new Error('aborted')
        return make(services)
      },
      services.takeOthers,
    )
