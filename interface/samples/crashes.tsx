/*
 * Shows two crash screens: one is handed its error directly, the other is left to a boundary
 * around a component that throws while rendering.
 */
import { PaneBoundary, ScreenCrash } from '@/ui/crash/boundaries'

export const title = 'Crash screens'

function Broken(): never {
  throw new Error('Could not read https://velmo.example/x?token=secret')
}

export default function Crashes() {
  return (
    <div style={{ display: 'grid', gap: 16 }}>
      <ScreenCrash error={new Error('Screen: no such chat')} retry={() => {}} />
      <PaneBoundary>
        <Broken />
      </PaneBoundary>
    </div>
  )
}
