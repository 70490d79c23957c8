import { createContext, useContext } from 'react'

export type End = 'first' | 'last'

/** What stands in a stop and isn't wholly in the page brings its ends there when asked. */
export type Stop = { reach?: (end: End) => void }

/** The `TabStop` that a view stands in: its controls are reached by arrow keys, not by Tab. */
export const StopContext = createContext<Stop | null>(null)

export const useInStop = () => useContext(StopContext) !== null
