import { usePlace } from '@/router/router'
import { NavHeader } from '@/ui/kit/NavHeader'

/** Stands for every screen that isn't built yet. */
export default function LaterScreen() {
  const { route } = usePlace()
  return (
    <main data-later={route}>
      <NavHeader title={route} />
    </main>
  )
}
