import { useInsertionEffect, useRef, useState } from 'react'

type Handlers = { [name: string]: (...given: never[]) => unknown }

/** The same functions for a view's whole life, each doing what its latest one does: nothing is drawn for them. */
export function useSteady<T extends Handlers>(handlers: T): T {
  const latest = useRef(handlers)
  useInsertionEffect(() => {
    latest.current = handlers
  })
  const [steady] = useState(() => {
    const names = Object.keys(handlers)
    return Object.fromEntries(
      names.map(name => [name, (...given: never[]) => latest.current[name]!(...given)]),
    ) as T
  })
  return steady
}
