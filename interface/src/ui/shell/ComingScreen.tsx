import { Screen } from '@/ui/kit/Screen'
import { ComingRows } from '@/ui/kit/Skeleton'

/** Stands in the place of a screen that is still on its way; Back leaves it. */
export const ComingScreen = () => (
  <Screen title="">
    <ComingRows />
  </Screen>
)
