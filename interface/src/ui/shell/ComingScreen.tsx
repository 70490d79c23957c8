import { Screen } from '@/ui/kit/Screen'
import { RowSkeleton } from '@/ui/kit/Skeleton'

/** Stands in the place of a screen that is still on its way; Back leaves it. */
export const ComingScreen = () => (
  <div aria-busy style={{ display: 'contents' }}>
    <Screen title="">
      {Array.from({ length: 6 }, (_, i) => (
        <RowSkeleton key={i} />
      ))}
    </Screen>
  </div>
)
