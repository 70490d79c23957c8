import { usePlace } from '@/router/router'
import css from './LaterScreen.module.css'

/** Stands for every screen that isn't built yet. */
export default function LaterScreen() {
  const { route } = usePlace()
  return (
    <main className={css.screen} data-later={route}>
      {route}
    </main>
  )
}
