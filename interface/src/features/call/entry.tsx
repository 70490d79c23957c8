import type { ReactNode } from 'react'

export const CallBarFrame = ({ children }: { children: ReactNode }) => children
export const IncomingCallSheet = () => null
