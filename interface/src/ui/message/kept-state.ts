import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'

/**
 * State that outlives its view: the list unmounts a message as soon as it has scrolled away. `kept` holds only what
 * differs from nothing (undefined), and moves along when a message gets the server's id.
 */
export function useKeptState<T>(
  kept: Map<string, T>,
  id: string,
): [T | undefined, Dispatch<SetStateAction<T | undefined>>] {
  const [value, setValue] = useState(() => kept.get(id))
  useEffect(() => {
    if (value === undefined) kept.delete(id)
    else kept.set(id, value)
  }, [kept, id, value])
  return [value, setValue]
}
