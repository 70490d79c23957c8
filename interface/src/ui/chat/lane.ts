import { createContext, use } from 'react'

/** The width of the open chat's message lane in pixels; 0 before it is measured and outside a chat. */
export const LaneWidth = createContext(0)

export const useLaneWidth = () => use(LaneWidth)
