import type { ReactNode } from 'react'

export const MessengerProvider = ({ children }: { children: ReactNode }) => children
