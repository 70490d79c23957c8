import type { ReactNode } from 'react'

export const VoicePlaybackProvider = ({ children }: { children: ReactNode }) => children
export const NotePlaybackProvider = ({ children }: { children: ReactNode }) => children
export const NoteFloating = () => null
