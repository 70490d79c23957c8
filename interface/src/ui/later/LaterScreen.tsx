import { usePlace } from '@/router/router'
import { Screen } from '@/ui/kit/Screen'

/** Stands for every screen that isn't built yet. */
export default function LaterScreen() {
  const { route } = usePlace()
  return (
    <div data-later={route} style={{ display: 'contents' }}>
      <Screen title={route} />
    </div>
  )
}
