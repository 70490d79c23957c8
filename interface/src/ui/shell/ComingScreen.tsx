import { useLayoutEffect } from 'react'
import { typeAhead } from '@/lib/type-ahead'
import { Screen } from '@/ui/kit/Screen'
import { ComingRows } from '@/ui/kit/Skeleton'

/** Stands in the place of a screen that is still on its way; Back leaves it. */
export function ComingScreen() {
  useLayoutEffect(typeAhead, [])
  return (
    <Screen title="">
      <ComingRows />
    </Screen>
  )
}
