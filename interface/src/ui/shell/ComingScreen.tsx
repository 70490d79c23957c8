import { useTypeAhead } from '@/ui/kit/lazy-view'
import { Screen } from '@/ui/kit/Screen'
import { ComingRows } from '@/ui/kit/Skeleton'

/** Stands in the place of a screen that is still on its way; Back leaves it. */
export function ComingScreen() {
  useTypeAhead(true)
  return (
    <Screen title="">
      <ComingRows />
    </Screen>
  )
}
