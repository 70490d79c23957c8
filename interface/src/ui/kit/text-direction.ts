import type { CSSProperties } from 'react'
import { useRtl } from '@/i18n/start'

// The page keeps its layout in every language; only texts turn. `isolate`, because a text that begins with a
// Latin name is still a sentence that reads from the right.
const fromRight: CSSProperties = { direction: 'rtl', unicodeBidi: 'isolate', letterSpacing: 0 }
const paragraph: CSSProperties = { ...fromRight, textAlign: 'right' }
const right: CSSProperties = { textAlign: 'right' }
const left: CSSProperties = { textAlign: 'left' }

export const useParagraphStyle = () => (useRtl() ? paragraph : undefined)
export const useCenteredStyle = () => (useRtl() ? fromRight : undefined)
export const useRowTextStyle = () => (useRtl() ? right : undefined)
export const useSheetRowTextStyle = () => (useRtl() ? right : left)
