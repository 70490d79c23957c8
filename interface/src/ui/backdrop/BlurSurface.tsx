import type { CSSProperties, ReactNode } from 'react'

/** Panels blur whatever the page shows behind them, so there is no target to hand around. */
export const BlurTargetProvider = ({ children }: { children: ReactNode }) => children

/** A screen's content: it fills its place. */
export const BlurSurface = ({ children, style }: { children: ReactNode; style?: CSSProperties }) => (
  <div style={{ position: 'relative', flex: '1 1 auto', minHeight: 0, ...style }}>{children}</div>
)
