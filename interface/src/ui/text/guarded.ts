import { createContext, use } from 'react'

/** Texts of a protected chat: a press copies nothing of them. */
export const GuardedTexts = createContext(false)

export const useGuardedTexts = () => use(GuardedTexts)
